import '../../../client/wrappers/options-editor/options-editor.ts';

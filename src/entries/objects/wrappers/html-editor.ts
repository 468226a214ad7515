import '../../../client/wrappers/html-editor/html-editor.ts';

import '../../../client/wrappers/red-span.ts';

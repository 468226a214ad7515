import '../../../client/wrappers/jquery.ts';

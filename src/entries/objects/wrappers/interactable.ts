import '../../../client/wrappers/interact/interactable.ts';

/** What ready-made lists and forms say; "@" and a name stand for what they are about. */
export const smartObjectTexts = {
  confirmDeleteString: 'Are you sure you want to delete @doc?',
  confirmDeleteOKString: 'Cancel',
  confirmDeleteKOString: 'Delete',
  deleteErrorString: 'Could not be deleted because there are other linked data.',
  backModifiedTitle: 'Warning',
  backModifiedString: 'There are changed data. What do you want to do?',
  backModifiedOKString: 'Undo changes',
  backModifiedKOString: 'Stay here',
  searchString: '@num results found',
};

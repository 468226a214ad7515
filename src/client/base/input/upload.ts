import { sendFiles } from '../../runtime/requests.ts';

/** Sends the files that the user has chosen; the server side hands them to the element's own handler. */
export async function upload(objId: string, files: Iterable<File>, msgType = 'input-upload'): Promise<void> {
  const form = new FormData();
  for (const file of files) form.append('file', file);
  try {
    await sendFiles({ msgType, objId }, form);
  } catch (error) {
    console.error('The upload failed:', error);
  }
}

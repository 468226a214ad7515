import { getRESTQueryString } from '../../runtime/requests.ts';

/** Sends the files that the user has chosen; the server side hands them to the element's own handler. */
export async function upload(id: string, files: Iterable<File>, msgType = 'input-upload'): Promise<void> {
  const body = new FormData();
  for (const file of files) body.append('file', file);
  const address = getRESTQueryString({ msgType, objId: id });
  try {
    const { ok, status } = await fetch(address, { method: 'POST', body });
    if (!ok) throw new Error(`The server answered ${status}`);
  } catch (error) {
    console.error('The upload failed:', error);
  }
}

import type { Session } from '../../server/core/session/session.ts';
import { resources } from '../resources.ts';

/** Where a picture that members have uploaded can be fetched. A phone asks the server with which it synchronizes. */
export function uploadedAddress({ sync, fs }: Session, fileName: string): string {
  const { serverUrl, appName = '' } = sync as { serverUrl?: string; appName?: string };
  const base = serverUrl
    ? `${serverUrl}/${appName}`
    : ((fs as { publicUrl?: string } | undefined)?.publicUrl ?? '');
  return `${base}/files/uploaded/${fileName}`;
}

/** The picture of a member, or what stands in its place. */
export const avatarAddress = (app: Session, fileName: string | null): string =>
  fileName?.trim() ? uploadedAddress(app, fileName) : resources.Avatar;

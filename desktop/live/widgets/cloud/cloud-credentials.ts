import { quietly } from '../../../../common/quietly.ts';
import { isRecord } from '../../../../common/record-checks.ts';

/** What lets a room publish at the cloud widget service. Never stored, never shown. */
export interface CloudWidgetCredential {
  bearer: string;
  nonce: string;
  roomKey: string;
}

/** By TikTok account, or by room id for a room without one: the JSON object of `CLOUD_WIDGET_CREDENTIALS`. */
export function readCloudCredentials(text = '{}'): ReadonlyMap<string, CloudWidgetCredential> {
  const all: unknown = quietly(() => JSON.parse(text));
  const entries = Object.entries(isRecord(all) ? all : {});
  const credentials = new Map(entries.filter((entry): entry is [string, CloudWidgetCredential] => isUsable(entry[1])));
  if (!isRecord(all) || credentials.size < entries.length) {
    console.error('CLOUD_WIDGET_CREDENTIALS phải là đối tượng JSON, mỗi mục có bearer, nonce và roomKey.');
  }
  return credentials;
}

function isUsable(value: unknown): boolean {
  // The refusal of a header that can't be sent would quote it.
  const fitsHeader = (text: unknown) => typeof text === 'string' && /^[ -~]+$/.test(text);
  return isRecord(value) && fitsHeader(value.bearer) && fitsHeader(value.nonce) && typeof value.roomKey === 'string';
}

export function credentialHeaders({ bearer, nonce }: CloudWidgetCredential): Record<string, string> {
  return { Authorization: `Bearer ${bearer}`, 'X-Lease-Nonce': nonce };
}

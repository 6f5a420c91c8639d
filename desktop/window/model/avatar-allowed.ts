/** Whether a Dancer's picture may be shown: only what lies in the record itself, never an address on the network. */
export function avatarAllowed(avatar: string | undefined): avatar is string {
  return /^data:image\/(png|jpeg|webp);base64,/.test(avatar ?? '');
}

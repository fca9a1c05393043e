const letters = 'abcdefghijklmnopqrstuvwxyz0123456789'

/** For an entry of a list in the settings: eight small letters and digits. */
export const newEntryId = (): string =>
  Array.from(
    crypto.getRandomValues(new Uint8Array(8)),
    (byte) => letters[byte % letters.length],
  ).join('')

/**
 * Whether a key can name a stored file: whole folder names, nothing that climbs out of a folder,
 * and no character at which an address would end.
 */
export function isStorageKey(key: string): boolean {
  return (
    key.length <= 900 &&
    // biome-ignore lint/suspicious/noControlCharactersInRegex: these are what must not get in
    !/[\u0000-\u001f\u007f\\?#]/.test(key) &&
    key.split('/').every((part) => part !== '' && part !== '.' && part !== '..')
  )
}

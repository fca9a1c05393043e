import { sha256 } from '#lib/sha256.ts'

const letters = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789'

/** So many letters and digits by chance, each as likely as any other. */
export function randomText(length: number): string {
  let text = ''
  while (text.length < length) {
    for (const byte of crypto.getRandomValues(new Uint8Array(length))) {
      // The last few values would make some letters likelier than others.
      if (byte < 248 && text.length < length) text += letters[byte % 62]
    }
  }
  return text
}

/** So many bytes by chance, in hexadecimal. */
export const randomHex = (bytes: number): string =>
  Array.from(crypto.getRandomValues(new Uint8Array(bytes)), (byte) =>
    byte.toString(16).padStart(2, '0'),
  ).join('')

/** What is kept of a key: its SHA-256 in hexadecimal. */
export const digestOf = (key: string): Promise<string> => sha256(new TextEncoder().encode(key))

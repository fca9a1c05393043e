/**
 * Words whose program named no charset, or another one than it wrote in. Whoever writes umlauts in an older one hardly ever
 * makes a character of UTF-8 by chance; a broken character or two among good ones is no reason to read all anew.
 */
export function readCharset(bytes: Uint8Array): string {
  const text = new TextDecoder().decode(bytes, { stream: true })
  return isOlder(text) ? new TextDecoder('windows-1252').decode(bytes) : text
}

const isOlder = (text: string) => text.includes('\ufffd') && !/[^\0-\x7f\ufffd]/.test(text)

/** A whole mail that says what it is really written in, where its words aren't encoded for the way. */
export function withTrueCharset(source: Uint8Array): Uint8Array {
  if (source.every((byte) => byte < 128)) return source
  const real = isOlder(new TextDecoder().decode(source)) ? 'windows-1252' : 'utf-8'
  const raw = Buffer.from(source).toString('latin1')
  return Buffer.from(raw.replace(/(charset=)"?(?:us-ascii|utf-?8)"?/gi, `$1${real}`), 'latin1')
}

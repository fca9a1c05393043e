/** A brand's name as files are called: every other sign is a dash, however many follow each other. */
export const dashedName = (name: string): string => name.toLowerCase().replace(/[^a-z\d]/g, '-')

const digestOf = (text: string): string => {
  let digest = 5381
  for (const sign of text) digest = (Math.imul(digest, 33) ^ sign.codePointAt(0)!) >>> 0
  return digest.toString(36)
}

/** For the store: names in other letters would all be dashes, and their logos one file. */
export const fileSlugOf = (name: string): string =>
  /[^\x20-\x7e]/.test(name) ? `${dashedName(name)}-${digestOf(name)}` : dashedName(name)

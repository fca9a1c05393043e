/** Several words in one cell, as in `vip; "a, b"`: one that holds a comma itself stays one. */
export const writeTags = (tags: readonly string[], between = '; '): string =>
  tags.map((tag) => (/[,;"]/.test(tag) ? `"${tag.replaceAll('"', '""')}"` : tag)).join(between)

/** Reads them back, and those that were parted by commas; each once. */
export const readTags = (text: string): string[] => [
  ...new Set(
    Array.from(
      text.matchAll(/\s*(?:"((?:[^"]|"")*)"\s*(?=[,;]|$)|([^,;]+))/g),
      ([, quoted, plain = '']) => (quoted?.replaceAll('""', '"') ?? plain).trim(),
    ).filter(Boolean),
  ),
]

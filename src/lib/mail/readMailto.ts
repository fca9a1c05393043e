const decoded = (text: string): string => {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

/** The letter that a "mailto:" link begins. A stranger wrote it: nobody gets a copy that its sender doesn't see. */
export function readMailto(link: string) {
  const [address = '', ...more] = link.replace(/^\s*mailto:/i, '').split('?')
  const asked = new Map(
    more
      .join('?')
      .split('&')
      .map((part) => {
        const [name = '', ...value] = part.split('=')
        return [name.toLowerCase(), decoded(value.join('='))]
      }),
  )
  return {
    to: [decoded(address), asked.get('to')].filter(Boolean).join(', '),
    cc: asked.get('cc') ?? '',
    subject: asked.get('subject') ?? '',
    text: asked.get('body')?.replace(/\r\n?/g, '\n') ?? '',
  }
}

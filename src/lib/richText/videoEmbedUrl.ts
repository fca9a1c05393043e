interface Provider {
  hosts: string[]
  /** The part of an address by which its player finds the video. */
  idOf: (address: URL) => string | undefined
  playerOf: (id: string) => string
}

const youTubePlayer = (id: string) => `https://www.youtube.com/embed/${id}`

const providers: Provider[] = [
  {
    hosts: ['youtube.com', 'm.youtube.com', 'music.youtube.com', 'youtube-nocookie.com'],
    idOf: ({ pathname, searchParams }) =>
      pathname === '/watch'
        ? /^[\w-]{11}$/.exec(searchParams.get('v') ?? '')?.[0]
        : /^\/(?:embed|shorts|live|v)\/([\w-]{11})/.exec(pathname)?.[1],
    playerOf: youTubePlayer,
  },
  {
    hosts: ['youtu.be'],
    idOf: ({ pathname }) => /^\/([\w-]{11})/.exec(pathname)?.[1],
    playerOf: youTubePlayer,
  },
  {
    hosts: ['vimeo.com', 'player.vimeo.com'],
    idOf: ({ pathname }) => /\/(?:video\/)?(\d+)/.exec(pathname)?.[1],
    playerOf: (id) => `https://player.vimeo.com/video/${id}`,
  },
  {
    hosts: ['loom.com'],
    idOf: ({ pathname }) => /^\/(?:share|embed)\/([a-z\d-]+)/i.exec(pathname)?.[1],
    playerOf: (id) => `https://www.loom.com/embed/${id}`,
  },
]

/** A typed address as it is stored: whole, with its scheme. */
export function normalizeVideoLink(typed: string): string {
  const text = typed.trim()
  return !text || /^[a-z][a-z\d+.-]*:/i.test(text) ? text : `https://${text}`
}

/** The player to show for a link to a video service; nothing for any other address. */
export function videoEmbedUrl(link: string | null | undefined): string | undefined {
  const address = URL.parse(normalizeVideoLink(link ?? ''))
  if (!address || !/^https?:$/.test(address.protocol)) return undefined
  const host = address.hostname.toLowerCase().replace(/^www\./, '')
  for (const { hosts, idOf, playerOf } of providers) {
    const id = hosts.includes(host) && idOf(address)
    if (id) return playerOf(id)
  }
  return undefined
}

import { callOutside } from '#core/outside/callOutside.ts'

interface SignedAsset {
  key: string
  signedUrl?: string
  error?: string
}

interface Waiting {
  token: string
  path: string
  resolve: (url: string) => void
  reject: (reason: Error) => void
}

/** In seconds: a loaded picture stays, so its address needn't last. */
const life = 300
/** Long enough for all pictures of a page that is just drawn. In milliseconds. */
const pause = 20

let waiting: Waiting[] = []

async function ask(token: string, requests: readonly Waiting[]) {
  try {
    const keys = [...new Set(requests.map(({ path }) => path))]
    const body = { token, keys, expiresIn: life }
    const { items } = await callOutside<{ items: SignedAsset[] }>('jotwell-public-asset', { body })
    const byKey = new Map(items.map((item) => [item.key, item]))
    for (const { path, resolve, reject } of requests) {
      const item = byKey.get(path)
      if (item?.signedUrl) resolve(item.signedUrl)
      else reject(new Error(item?.error ?? 'missing'))
    }
  } catch (error) {
    const reason = (error instanceof Error && error.message) || 'Public asset batch failed'
    for (const { reject } of requests) reject(new Error(reason))
  }
}

function flush() {
  const groups = Map.groupBy(waiting, ({ token }) => token)
  waiting = []
  for (const [token, requests] of groups) void ask(token, requests)
}

/** Signs addresses of a shared page's files. What is asked for together goes out as one request. */
export const publicAssetBatcher = {
  get: (token: string, path: string): Promise<string> =>
    new Promise((resolve, reject) => {
      if (waiting.length === 0) setTimeout(flush, pause)
      waiting.push({ token, path, resolve, reject })
    }),
}

import { lettersOf } from '#lib/localisation/letters.ts'
import { openTmx, type TmxEntry } from './tmx.ts'

/** So many pairs are handed over at a time, that nobody else waits long for the database. */
const atOnce = 1000

/** Reads a memory as it comes, and goes on when its pairs are stored: it may be larger than the window's room. */
addEventListener('message', async ({ data }: MessageEvent<File | 'more'>) => {
  if (!(data instanceof File)) return goOn?.()
  try {
    let entries: TmxEntry[] = []
    const parser = openTmx((entry) => entries.push(entry))
    const start = new Uint8Array(await data.slice(0, 3000).arrayBuffer())
    const stream = data.stream().pipeThrough(new TextDecoderStream(lettersOf(start)))
    let read = 0
    const reader = stream.getReader()
    for (;;) {
      const { done, value } = await reader.read()
      if (value) parser.write(value)
      read += value?.length ?? 0
      while (entries.length >= atOnce || (done && entries.length > 0)) {
        const part = entries.slice(0, atOnce)
        entries = entries.slice(atOnce)
        postMessage({ part, share: Math.min(1, read / data.size) })
        await new Promise<void>((resolve) => {
          goOn = resolve
        })
      }
      if (done) break
    }
    parser.close()
    postMessage({ isDone: true })
  } catch (error) {
    postMessage({ failure: (error as Error).message })
  }
})
let goOn: (() => void) | undefined

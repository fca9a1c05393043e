import type { EnglishLint } from '#lib/writing/englishFindings.ts'

export interface EnglishQuestion {
  id: number
  text: string
  /** Without this, only a text that reads like English is checked. */
  isSurelyEnglish: boolean
  /** With the rules that are a matter of taste. */
  isThorough: boolean
}

export interface EnglishAnswer {
  id: number
  /** Nothing for a text in another language. */
  lints?: EnglishLint[]
  failure?: string
}

interface Waiting {
  resolve: (lints: EnglishLint[] | undefined) => void
  reject: (error: Error) => void
}

let worker: Worker | undefined
let asked = 0
const waiting = new Map<number, Waiting>()

/** Its words and rules take a few seconds to load, so it stays once it is there. */
function begin(): Worker {
  const begun = new Worker(new URL('./english.worker.ts', import.meta.url), { type: 'module' })
  begun.addEventListener('message', ({ data }: MessageEvent<EnglishAnswer>) => {
    const { id, lints, failure } = data
    if (failure) waiting.get(id)?.reject(new Error('The English checker failed.'))
    else waiting.get(id)?.resolve(lints)
    waiting.delete(id)
  })
  begun.addEventListener('error', () => {
    begun.terminate()
    worker = undefined
    for (const { reject } of waiting.values()) {
      reject(new Error('The English checker could not be started.'))
    }
    waiting.clear()
  })
  return begun
}

/** Checks a text on this device, beside the window; gives nothing for one that isn't English. */
export function lintEnglish(
  question: Omit<EnglishQuestion, 'id'>,
): Promise<EnglishLint[] | undefined> {
  worker ??= begin()
  const id = ++asked
  return new Promise((resolve, reject) => {
    waiting.set(id, { resolve, reject })
    worker!.postMessage({ id, ...question } satisfies EnglishQuestion)
  })
}

/** Loads it ahead of the first check, which then needn't wait. */
export const prepareEnglish = (): void => {
  lintEnglish({ text: 'Hello.', isSurelyEnglish: true, isThorough: false }).catch(() => {
    // The check itself will say so.
  })
}

import { toBackendError } from '#core/data/errors.ts'
import { userOnDevice } from '#core/session/userOnDevice.ts'
import { readAnswer, writeAnswer } from './deviceCopy.ts'

const usual = 2000
/**
 * How long a machine without a network waits for an answer: a backend on the same machine gives it at once. Any
 * other one was out of reach a moment ago, and will be for the next question too.
 */
let patience = usual

/** Keeps what is known without asking, so that a page without a connection doesn't begin with less. */
export function keepAnswer(name: string, answer: unknown): void {
  const userId = userOnDevice()?.id
  if (!userId) return
  writeAnswer(`${userId}/${name}`, answer).catch((error) =>
    console.error('An answer was not kept:', error),
  )
}

/**
 * What a list needs beside its rows to open without a connection, such as its columns or the workspace: the last
 * answer stays on this device until its reader signs out, and serves while the backend can't be reached.
 */
export async function keptAnswer<T>(name: string, read: () => Promise<T>): Promise<T> {
  const userId = userOnDevice()?.id
  if (!userId) return read()
  const key = `${userId}/${name}`
  const reading = read()
  reading.then(
    (answer) => {
      patience = usual
      // Somebody else may have signed in meanwhile.
      if (userOnDevice()?.id === userId) keepAnswer(name, answer)
    },
    () => {},
  )
  try {
    if (navigator.onLine) return await reading
    const late = new Promise<undefined>((done) => setTimeout(done, patience))
    const answer = await Promise.race([reading, late])
    if (answer !== undefined) return answer
    patience = 50
  } catch (error) {
    if (toBackendError(error).kind !== 'network') throw error
  }
  const held = (await readAnswer(key).catch(() => undefined)) as T | undefined
  return held ?? reading
}

import { toBackendError } from '#core/data/errors.ts'
import { userOnDevice } from '#core/session/userOnDevice.ts'
import { readAnswer, writeAnswer } from './deviceCopy.ts'

/**
 * What a list needs beside its rows to open without a connection, such as its columns or the workspace: the last
 * answer stays on this device until its reader signs out, and serves while the backend can't be reached.
 */
export async function keptAnswer<T>(name: string, read: () => Promise<T>): Promise<T> {
  const userId = userOnDevice()?.id
  if (!userId) return read()
  const key = `${userId}/${name}`
  const held = async () => (await readAnswer(key).catch(() => undefined)) as T | undefined
  if (!navigator.onLine) {
    const answer = await held()
    if (answer !== undefined) return answer
  }
  try {
    const answer = await read()
    writeAnswer(key, answer).catch((error) => console.error('An answer was not kept:', error))
    return answer
  } catch (error) {
    const answer = toBackendError(error).kind === 'network' ? await held() : undefined
    if (answer === undefined) throw error
    return answer
  }
}

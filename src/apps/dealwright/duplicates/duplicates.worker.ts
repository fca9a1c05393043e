/*
 * Runs findDuplicates off the main thread, one answer per message.
 */
import { type Compared, findDuplicates } from './findDuplicates.ts'

addEventListener('message', ({ data }: MessageEvent<Compared>) => postMessage(findDuplicates(data)))

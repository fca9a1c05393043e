import { readList, readObject } from '#lib/read.ts'
import type { FunctionHost } from '../host.ts'
import { removeStored } from './removeStored.ts'

/** Due work for files whose records are gone: `schedule_work('…-remove-files', '{"paths": […]}')`. */
export const removeListed = (payload: unknown, host: FunctionHost): Promise<void> =>
  removeStored(host, readList(readObject(payload).paths).map(String))

import type { QueryKey } from '@tanstack/react-query'
import { toast } from '#core/ui/toast.tsx'
import type { TableName } from './client.ts'
import { toBackendError } from './errors.ts'
import { queryClient, refreshTables } from './queries.ts'

interface Write<T> {
  run: () => Promise<T>
  /** The tables that change, the ones that the database changes along with them included. */
  changes: readonly TableName[]
  /** Told to the user on success; without it success is silent. */
  success?: string | ((result: T) => string)
  /** The title of the failure toast, with the reason below; without it the reason alone. False is silent. */
  failure?: string | false
  /**
   * Succeeds only once the screen shows the change. For what the next step is compared with: whoever corrects a figure
   * and approves at once would be told that somebody else has changed it, and a second list would add people again.
   */
  untilShown?: boolean
  /** Shows the expected result at once and takes it back when the write fails. */
  expect?: { key: QueryKey; update: (cached: unknown) => unknown }
}

/**
 * Every change of data goes through here: run, refresh what shows it, tell the user.
 * May be started without waiting (a failure then only shows its toast) or awaited (it also rejects).
 */
export function write<T>(options: Write<T>): Promise<T> {
  const result = perform(options)
  result.catch(() => {})
  return result
}

async function perform<T>(options: Write<T>): Promise<T> {
  const { run, changes, success, failure, untilShown, expect } = options
  const undo = expect && (await showExpected(expect))
  let isShown = false
  try {
    const result = await run()
    if (untilShown) await refreshTables(changes)
    isShown = Boolean(untilShown)
    if (success) toast.success(typeof success === 'string' ? success : success(result))
    return result
  } catch (cause) {
    undo?.()
    const error = toBackendError(cause)
    // In a later task: a form that waits for the result shows the reason itself.
    if (failure !== false) setTimeout(() => error.isShown || tell(error.message, failure))
    throw error
  } finally {
    // After a failure too: the page may have shown rows that are no longer there.
    if (!isShown) void refreshTables(changes)
  }
}

const tell = (reason: string, title?: string) =>
  title ? toast.error(title, { description: reason }) : toast.error(reason)

async function showExpected({ key, update }: NonNullable<Write<unknown>['expect']>) {
  await queryClient.cancelQueries({ queryKey: key })
  const before = queryClient.getQueryData(key)
  queryClient.setQueryData(key, update)
  return () => queryClient.setQueryData(key, before)
}

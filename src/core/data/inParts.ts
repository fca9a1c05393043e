import { dataOf } from './errors.ts'

const most = 50

/** Asks for rows by their ids, some at a time: they stand in a request's address, which has its limits. */
export async function inParts<T>(
  ids: readonly string[],
  ask: (part: string[]) => PromiseLike<{ data: T[] | null; error: unknown }>,
): Promise<T[]> {
  const rows: T[] = []
  for (let from = 0; from < ids.length; from += most) {
    rows.push(...(dataOf(await ask(ids.slice(from, from + most))) ?? []))
  }
  return rows
}

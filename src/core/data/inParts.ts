import { dataOf } from './errors.ts'

/** Does something to many records, some at a time: a person's statement has four seconds, and each change is noted. */
export async function inSteps<Item, Result>(
  items: readonly Item[],
  most: number,
  step: (part: Item[]) => Promise<Result>,
): Promise<Result[]> {
  const results: Result[] = []
  for (let from = 0; from < items.length; from += most) {
    results.push(await step(items.slice(from, from + most)))
  }
  return results
}

/** Asks for rows by their ids, some at a time: they stand in a request's address, which has its limits. */
export async function inParts<T>(
  ids: readonly string[],
  ask: (part: string[]) => PromiseLike<{ data: T[] | null; error: unknown }>,
): Promise<T[]> {
  return (await inSteps(ids, 50, async (part) => dataOf(await ask(part)) ?? [])).flat()
}

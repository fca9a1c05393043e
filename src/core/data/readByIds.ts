import { dataOf } from './errors.ts'

/** As many ids as fit into an address, with room for the rest of the question. */
const idsPerQuestion = 50

/** Reads the records with these ids, however many there are: `readByIds(ids, (some) => query.in('id', some))`. */
export async function readByIds<T>(
  ids: readonly string[],
  read: (some: string[]) => PromiseLike<{ data: T[] | null; error: unknown }>,
): Promise<T[]> {
  const each = [...new Set(ids)]
  const parts = Array.from({ length: Math.ceil(each.length / idsPerQuestion) }, (_, part) =>
    each.slice(part * idsPerQuestion, (part + 1) * idsPerQuestion),
  )
  const answers = await Promise.all(parts.map(read))
  return answers.flatMap((answer) => dataOf(answer) ?? [])
}

import { counted, writeFigure } from '#core/ui/notation.ts'
import { toast } from '#core/ui/toast.tsx'
import { sum } from '#lib/number.ts'
import { capitalize, sentenceList } from '#lib/text.ts'
import type { TableName } from './client.ts'
import { BackendError, dataOf, toBackendError } from './errors.ts'
import { inSteps } from './inParts.ts'
import { write } from './write.ts'

/** How a list speaks of its records. */
export interface ManyWords<Item> {
  /** "candidate" */
  noun: string
  /** Unless an "s" makes it. */
  plural?: string
  /** So that people find what was refused. */
  nameOf: (item: Item) => string | null | undefined
}

interface Change<Item> extends ManyWords<Item> {
  items: readonly Item[]
  /** What happens to them: "deleted", "marked as reviewed". */
  done: string
  /** The tables that change, the ones that the database changes along with them included. */
  changes: readonly TableName[]
}

interface ManyChange<Item> extends Change<Item> {
  /** Changes these in one request, and answers with those that it changed. */
  ask: (ids: string[]) => PromiseLike<{ data: { id: string }[] | null; error: unknown }>
  /** So many at a time: they stand in a request's address, which has its limits. */
  atOnce?: number
}

interface Refusal<Item> {
  items: readonly Item[]
  error: BackendError
}

/**
 * What a list does to its selected rows. One that is refused holds up none of the others, and a single message says
 * how many were done, which ones were not, and why. Gives back those that were done, for whoever offers to undo it.
 */
export function changeMany<Item extends { id: string }>({
  items,
  noun,
  plural = `${noun}s`,
  nameOf,
  done: verb,
  changes,
  ask,
  atOnce = 50,
}: ManyChange<Item>): Promise<Item[]> {
  const some = (count: number) =>
    items.length === 1 ? capitalize(noun) : `${writeFigure(count)} ${count === 1 ? noun : plural}`
  return write({
    run: async () => {
      const { done, refusals } = await tryAll(items, ask, atOnce)
      const [first] = refusals
      const description = reasonsOf(refusals, items.length, nameOf)
      if (first && done.length === 0) {
        const isOne = description === first.error.message
        throw isOne ? first.error : new BackendError(first.error.kind, description)
      }
      const told = `${some(done.length)} ${verb}`
      if (first)
        toast.warning(`${told}, ${writeFigure(items.length - done.length)} not`, { description })
      else if (done.length > 0) toast.success(told)
      return done
    },
    changes,
    // Until then the list still shows what is gone, selected for the next press.
    untilShown: true,
    failure: `${some(items.length)} not ${verb}`,
  })
}

/** The same for what the server does to one record at a time. */
export function changeEach<Item extends { id: string }>({
  run,
  ...change
}: Change<Item> & { run: (item: Item) => Promise<unknown> }): Promise<Item[]> {
  const byId = new Map(change.items.map((item) => [item.id, item]))
  const ask = async (ids: string[]) => {
    for (const id of ids) await run(byId.get(id)!)
    return { data: ids.map((id) => ({ id })), error: null }
  }
  return changeMany({ ...change, ask, atOnce: 1 })
}

/** These say nothing about one record: with the others it would be the same. */
const endsAll = new Set(['network', 'unauthorized', 'missing_function', 'throttled'])

async function tryAll<Item extends { id: string }>(
  items: readonly Item[],
  ask: ManyChange<Item>['ask'],
  atOnce: number,
) {
  const done: Item[] = []
  const refusals: Refusal<Item>[] = []
  let end: BackendError | undefined

  const attempt = async (part: Item[]): Promise<void> => {
    if (end) return void refusals.push({ items: part, error: end })
    try {
      const answer = dataOf(await ask(part.map(({ id }) => id))) ?? []
      const changed = new Set(answer.map(({ id }) => id))
      done.push(...part.filter(({ id }) => changed.has(id)))
      const left = part.filter(({ id }) => !changed.has(id))
      if (left.length > 0) refusals.push({ items: left, error: hidden() })
    } catch (cause) {
      const error = toBackendError(cause)
      if (endsAll.has(error.kind)) end = error
      if (end || part.length === 1) refusals.push({ items: part, error })
      // The database has undone the whole part for the sake of one. It is looked for in smaller parts.
      else await inSteps(part, Math.ceil(part.length / 8), attempt)
    }
  }
  await inSteps(items, atOnce, attempt)
  return { done, refusals }
}

/** A row that is missing from the answer was not changed. Made anew each time: forms mark the one that they have shown. */
const hidden = () => new BackendError('refused', 'You may not change this, or it no longer exists.')

/** So many names, and so many reasons: nobody reads more in a message. */
const most = 3

/** “Ada”, “Ben”, and 4 others: Other records still use this one. */
function reasonsOf<Item>(
  refusals: readonly Refusal<Item>[],
  count: number,
  nameOf: ManyWords<Item>['nameOf'],
): string {
  const byReason = Map.groupBy(refusals, ({ error }) => error.message)
  const groups = [...byReason].map(([reason, alike]) => ({
    reason,
    names: alike.flatMap(({ items }) => items.map((item) => nameOf(item) || 'Untitled')),
  }))
  const told = groups.slice(0, most).map(({ reason, names }) => {
    const [first = ''] = names
    // Some reasons name the record themselves.
    if (names.length === count || (names.length === 1 && reason.includes(first))) return reason
    return `${sentenceList(shortened(names))}: ${reason}`
  })
  const untold = sum(groups.slice(most).map(({ names }) => names.length))
  return [...told, ...(untold > 0 ? [`And ${counted(untold, 'other')}.`] : [])].join(' ')
}

function shortened(names: readonly string[]): string[] {
  const shown = names.slice(0, most).map((name) => `“${name}”`)
  const others = names.length - shown.length
  return others > 0 ? [...shown, counted(others, 'other')] : shown
}

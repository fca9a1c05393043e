import type { Node, Schema } from '@tiptap/pm/model'
import { type EditorState, Plugin, PluginKey, type Transaction } from '@tiptap/pm/state'
import { Step, type Transform } from '@tiptap/pm/transform'
import { isObject, readList } from '#lib/read.ts'

/** One change of a text, known by its id wherever it arrives. */
export interface KnownStep {
  id: string
  step: Step
}

/** One that was typed here and isn't stored yet. */
export interface TypedStep extends KnownStep {
  /** Takes it back. */
  inverted: Step
}

/** The same as it is stored: the step's own JSON, with the id beside it. */
export interface StoredStep {
  id: string
  [part: string]: unknown
}

const window = crypto.randomUUID().slice(0, 8)
let count = 0
export const newId = () => `${window}.${count++}`

/** The steps of a change, from the `first` on, with what takes each back. */
export const stepsOf = ({ steps, docs }: Transform, first = 0): TypedStep[] =>
  steps
    .slice(first)
    .map((step, i) => ({ id: newId(), step, inverted: step.invert(docs[first + i]!) }))

export const toStored = ({ id, step }: KnownStep): StoredStep => ({ ...step.toJSON(), id })

export const readSteps = (stored: unknown, schema: Schema): KnownStep[] =>
  readList(stored).map((each) => ({
    id: isObject(each) ? String(each.id) : '',
    step: Step.fromJSON(schema, each),
  }))

/** Steps that were stored with a draft, as they were typed on its text. */
export function replaySteps(doc: Node, steps: readonly KnownStep[]): TypedStep[] {
  let shown = doc
  return steps.map(({ id, step }) => {
    const inverted = step.invert(shown)
    shown = step.apply(shown).doc ?? shown
    return { id, step, inverted }
  })
}

const key = new PluginKey<readonly TypedStep[]>('typedSteps')

/** Has an editor remember what is typed in it until that is stored. */
export const rememberTyping = (first: readonly TypedStep[]) =>
  new Plugin<readonly TypedStep[]>({
    key,
    state: {
      init: () => first,
      apply: (change, typed) =>
        (change.getMeta(key) as readonly TypedStep[] | undefined) ??
        (change.docChanged ? [...typed, ...stepsOf(change)] : typed),
    },
    // Undo finds its own steps again after those of others were put below them.
    historyPreserveItems: true,
  })
export const endRemembering = key

export const typedIn = (state: EditorState) => key.getState(state) ?? []

/** What is left to store after a change that nobody typed here. */
export const leaveTyped = (change: Transaction, typed: readonly TypedStep[]) =>
  change.setMeta(key, typed)
export const isTyped = (change: Transaction) => change.docChanged && !change.getMeta(key)

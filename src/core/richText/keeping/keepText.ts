import type { Editor } from '@tiptap/core'
import type { Node, Schema } from '@tiptap/pm/model'
import { TextSelection, type Transaction } from '@tiptap/pm/state'
import { Transform } from '@tiptap/pm/transform'
import { toBackendError } from '#core/data/errors.ts'
import { emptyDocument, type RichDocument } from '#lib/richText/document.ts'
import { fitsSchema } from '../fitsSchema.ts'
import { applyChanges, changesBetween } from './changes.ts'
import { rebase } from './rebase.ts'
import { endSparing, spareBlocks, tellSpared } from './sparedBlocks.ts'
import {
  endRemembering,
  isTyped,
  type KnownStep,
  leaveTyped,
  readSteps,
  rememberTyping,
  replaySteps,
  type StoredStep,
  stepsOf,
  type TypedStep,
  toStored,
  typedIn,
} from './typedSteps.ts'

/** A text as the backend holds it. Each change of it counts the revision up. */
export interface StoredText {
  revision: number
  document: RichDocument | null
}

/** The text with the steps that led to it from the revision that was asked for, where all are known. */
export interface NewerText extends StoredText {
  steps?: readonly StoredStep[] | null
}

export interface TextStore {
  read: (since: number) => Promise<NewerText>
  /**
   * Stores a text that began from this revision, and the steps that led to it. Where others stored one
   * since, it gives theirs.
   */
  save: (
    revision: number,
    document: RichDocument,
    steps: readonly StoredStep[] | null,
  ) => Promise<{ isSaved: boolean } & NewerText>
  /** Told of each text that was stored. */
  onSaved?: (document: RichDocument) => void
}

/** What is typed and not stored yet, with what it began from. */
export interface Draft extends StoredText {
  typed: RichDocument
  steps?: readonly StoredStep[] | null
  /** Why it waits for its writer's word, and isn't stored by itself. */
  held?: string
}

export type SaveState =
  | {
      status: 'saved' | 'waiting' | 'saving'
      reason?: undefined
      isRefused?: undefined
      isHeld?: undefined
    }
  /**
   * Refused is what its writer may not store: they lost the right, or the text was locked. What was written in a
   * locked text is held until they say what becomes of it, also after the lock.
   */
  | { status: 'failed'; reason: string; isRefused: boolean; isHeld?: boolean }

const pause = 500
/** Someone who writes without a pause is saved all the same. */
const longest = 5000
const retries = [2000, 5000, 10_000, 30_000]
/** An editor change that can't wait for a pause carries this. */
export const immediateSave = 'jotwell:immediateSave'

export type TextKeeper = ReturnType<typeof keepText>

/**
 * Keeps a text stored while someone writes it: at each pause, and when they leave. One that can't be
 * stored stays here and is tried again; what others store meanwhile is merged into it.
 */
export function keepText(first: StoredText | Draft, store: TextStore, knownSchema?: Schema) {
  /** What the backend is known to hold. */
  let { revision } = first
  let base = first.document ?? emptyDocument
  /** The text while no editor shows it. */
  let left = 'typed' in first ? first.typed : base
  /** The steps from `base` to `left`, or null where they aren't known. */
  let leftSteps: readonly StoredStep[] | null = 'typed' in first ? (first.steps ?? null) : []
  let editor: Editor | undefined
  let schema = knownSchema
  /** Undo doesn't know the typed steps as they are now. */
  let isNewToUndo = false

  let isChanged = 'typed' in first
  let held = 'typed' in first ? first.held : undefined
  let state: SaveState = held
    ? { status: 'failed', reason: held, isRefused: true, isHeld: true }
    : { status: isChanged ? 'waiting' : 'saved' }
  let running: Promise<void> | undefined
  let timer: ReturnType<typeof setTimeout> | undefined
  let since = 0
  let failures = 0
  const listeners = new Set<() => void>()
  const tell = (next: SaveState) => {
    state = next
    for (const listener of listeners) listener()
  }

  const current = (): RichDocument => (editor ? (editor.state.doc.toJSON() as RichDocument) : left)

  const storedSteps = () => (editor ? typedIn(editor.state).map(toStored) : leftSteps)

  const read = (document: RichDocument) => schema!.nodeFromJSON(document)

  /** What was typed, step by step. Without an editor it is worked out from the text that was left. */
  function typedSteps(): readonly TypedStep[] {
    if (editor) return typedIn(editor.state)
    const began = read(base)
    if (leftSteps) return replaySteps(began, readSteps(leftSteps, schema!))
    return stepsBetween(began, read(left))
  }

  function leave(document: Node, steps: readonly TypedStep[]) {
    left = document.toJSON() as RichDocument
    leftSteps = steps.map(toStored)
  }

  /** Brings in what others stored. */
  function take(stored: NewerText) {
    const document = stored.document ?? emptyDocument
    if (!schema) {
      if (isChanged) throw new Error('This text has to be opened to be saved.')
      left = document
    } else {
      if (!fitsSchema(document, schema)) {
        throw new Error('Someone added parts that this window doesn’t know. Reload it to go on.')
      }
      const began = read(base)
      let theirs = stepsTo(began, read(document), readSteps(stored.steps, schema))
      let typed = typedSteps()
      // An answer was lost on its way, and these had been stored.
      while (typed.length > 0 && typed[0]!.id === theirs[0]?.id) {
        typed = typed.slice(1)
        theirs = theirs.slice(1)
      }
      isChanged = show(typed, theirs) > 0
    }
    base = document
    revision = stored.revision
  }

  /** Puts the steps of others below those typed here. Answers with how many of these are left. */
  function show(typed: readonly TypedStep[], theirs: readonly KnownStep[]): number {
    if (!editor) {
      const change = new Transform(read(left))
      const merged = rebase(change, typed, theirs)
      leave(change.doc, merged.typed)
      return merged.typed.length
    }
    const { state, view } = editor
    let change = state.tr
    let rest = typed
    if (theirs.length > 0) {
      const merged = rebase(change, typed, theirs)
      rest = merged.typed
      // Behind the letter typed last, whatever others wrote at the same place.
      const caret = merged.placeOf(state.selection.head)
      isNewToUndo ||= !merged.isPlain
      if (isNewToUndo) change = applyChanges(state.tr, changesBetween(state.doc, change.doc))
      else change.setMeta('rebased', typed.length)
      tellSpared(change, merged.spared)
      if (state.selection instanceof TextSelection && state.selection.empty) {
        change.setSelection(TextSelection.near(change.doc.resolve(caret)))
      }
    }
    isNewToUndo &&= rest.length > 0
    view.dispatch(leaveTyped(change, rest).setMeta('addToHistory', false))
    return typedIn(editor.state).length
  }

  /** These steps are stored with the text. */
  function forget(steps: readonly StoredStep[] | null, document: RichDocument) {
    if (!editor) {
      leftSteps = steps ? (leftSteps?.slice(steps.length) ?? null) : []
      return
    }
    const { state, view } = editor
    const rest = steps
      ? typedIn(state).slice(steps.length)
      : stepsBetween(read(document), state.doc)
    view.dispatch(leaveTyped(state.tr, rest))
  }

  async function save(): Promise<void> {
    while (isChanged) {
      isChanged = false
      const document = current()
      const steps = storedSteps()
      tell({ status: 'saving' })
      try {
        const answer = await store.save(revision, document, steps)
        if (answer.isSaved) {
          base = document
          revision = answer.revision
          forget(steps, document)
          store.onSaved?.(document)
        } else {
          isChanged = true
          take(answer)
        }
        failures = 0
      } catch (error) {
        isChanged = true
        const { message: reason, kind, code } = toBackendError(error)
        const isHeld = code === 'PT409'
        if (isHeld) held = reason
        tell({ status: 'failed', reason, isRefused: isHeld || kind === 'refused', isHeld })
        if (!isHeld) wait(retries[Math.min(failures++, retries.length - 1)]!)
        return
      }
    }
    tell({ status: 'saved' })
  }

  function wait(time: number) {
    clearTimeout(timer)
    timer = setTimeout(flush, time)
  }

  /** Stores at once what is typed. Ends when that was done, or has failed. */
  async function flush(): Promise<void> {
    clearTimeout(timer)
    since = 0
    await running
    if (!isChanged || held) return
    running ??= save().finally(() => {
      running = undefined
    })
    await running
  }

  return {
    /** What an editor begins with. */
    content: () => current(),
    state: () => state,
    isOpen: () => editor !== undefined,
    subscribe(listener: () => void) {
      listeners.add(listener)
      return () => {
        listeners.delete(listener)
      }
    },
    draft: (): Draft | undefined =>
      state.status === 'saved'
        ? undefined
        : {
            revision,
            document: base,
            typed: current(),
            steps: storedSteps(),
            ...(held && { held }),
          },
    flush,

    /** Stores what was held. */
    release(): Promise<void> {
      held = undefined
      return flush()
    },

    /** Follows what is typed in an editor that shows `content()`, until the returned function ends it. */
    follow(shown: Editor): () => void {
      schema = shown.schema
      shown.registerPlugin(rememberTyping(typedSteps()))
      shown.registerPlugin(spareBlocks())
      // Something may have come while the editor was made.
      const change = applyChanges(shown.state.tr, changesBetween(shown.state.doc, read(left)))
      if (change.docChanged) {
        const typed = leaveTyped(change, typedIn(shown.state))
        shown.view.dispatch(typed.setMeta('addToHistory', false))
      }
      editor = shown
      const onTransaction = ({
        transaction,
        appendedTransactions,
      }: {
        transaction: Transaction
        appendedTransactions: Transaction[]
      }) => {
        if (![transaction, ...appendedTransactions].some(isTyped)) return
        isChanged = true
        if (state.status !== 'saving' && state.status !== 'failed') tell({ status: 'waiting' })
        const now = Date.now()
        since ||= now
        if (transaction.getMeta(immediateSave)) void flush()
        else wait(Math.max(0, Math.min(pause, since + longest - now)))
      }
      shown.on('transaction', onTransaction)
      // What waits from before, such as a draft of this device.
      if (isChanged) wait(0)
      return () => {
        shown.off('transaction', onTransaction)
        if (editor !== shown) return
        leave(shown.state.doc, typedIn(shown.state))
        editor = undefined
        shown.unregisterPlugin([endRemembering, endSparing])
        void flush()
      }
    },

    /**
     * Takes in what another window left unsaved. False where it began from another revision, and only the
     * backend can bring both together.
     */
    join(draft: Draft): boolean {
      if (!editor || !draft.steps || draft.revision !== revision) return false
      const theirs = replaySteps(read(base), readSteps(draft.steps, schema!))
      const { state, view } = editor
      const joined = new Transform(state.doc)
      const { typed } = rebase(joined, typedIn(state), theirs)
      const change = applyChanges(state.tr, changesBetween(state.doc, joined.doc))
      view.dispatch(leaveTyped(change, [...theirs, ...typed]).setMeta('addToHistory', false))
      isChanged = true
      held ??= draft.held
      if (held) tell({ status: 'failed', reason: held, isRefused: true, isHeld: true })
      else wait(0)
      return true
    },

    catchUp,

    /** Gives up what was typed and isn't stored, and shows what everybody else reads. */
    async discard(): Promise<void> {
      clearTimeout(timer)
      await running
      isChanged = false
      held = undefined
      if (editor) {
        const { state: shown, view } = editor
        const back = applyChanges(shown.tr, changesBetween(shown.doc, read(base)))
        view.dispatch(leaveTyped(back, []).setMeta('addToHistory', false))
      } else {
        left = base
        leftSteps = []
      }
      tell({ status: 'saved' })
      await catchUp(Number.POSITIVE_INFINITY)
    },
  }

  /** Told that the backend holds a newer revision. */
  async function catchUp(newest: number): Promise<void> {
    await running
    // With something typed, the save that is due finds out by itself.
    if (newest <= revision || isChanged) return
    const stored = await store.read(revision)
    if (stored.revision <= revision || running) return
    take(stored)
    if (isChanged) void flush()
  }
}

export const stepsBetween = (from: Node, to: Node) =>
  stepsOf(applyChanges(new Transform(from), changesBetween(from, to)))

/** The steps that led from one text to another, or, where they don't, some that do. */
function stepsTo(from: Node, to: Node, known: readonly KnownStep[]): readonly KnownStep[] {
  const change = new Transform(from)
  try {
    for (const { step } of known) change.step(step)
    if (change.doc.eq(to)) return known
  } catch {
    // Written by something that keeps no steps.
  }
  return stepsBetween(from, to)
}

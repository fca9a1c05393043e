import type { Editor } from '@tiptap/core'
import type { Node, Schema } from '@tiptap/pm/model'
import { Transform } from '@tiptap/pm/transform'
import { messageOf } from '#core/data/errors.ts'
import { emptyDocument, type RichDocument } from '#lib/richText/document.ts'
import { fitsSchema } from '../fitsSchema.ts'
import { applyChanges, changesBetween } from './changes.ts'
import { mergeTexts } from './mergeTexts.ts'

/** A text as the backend holds it. Each change of it counts the revision up. */
export interface StoredText {
  revision: number
  document: RichDocument | null
}

export interface TextStore {
  read: () => Promise<StoredText>
  /** Stores a text that began from this revision; where others stored one since, it gives theirs. */
  save: (revision: number, document: RichDocument) => Promise<{ isSaved: boolean } & StoredText>
  /** Told of each text that was stored. */
  onSaved?: (document: RichDocument) => void
}

/** What is typed and not stored yet, with what it began from. */
export interface Draft extends StoredText {
  typed: RichDocument
}

export type SaveState =
  | { status: 'saved' | 'waiting' | 'saving'; reason?: undefined }
  | { status: 'failed'; reason: string }

const pause = 500
/** Someone who writes without a pause is saved all the same. */
const longest = 5000
const retries = [2000, 5000, 10_000, 30_000]
/** Marks what comes from others, which is no typing. */
const taken = 'textTaken'
/** An editor change that can't wait for a pause carries this. */
export const immediateSave = 'jotwell:immediateSave'

export type TextKeeper = ReturnType<typeof keepText>

/**
 * Keeps a text stored while someone writes it: at each pause, and when they leave. One that can't be
 * stored stays here and is tried again; what others store meanwhile is merged into it.
 */
export function keepText(first: StoredText | Draft, store: TextStore) {
  /** What the backend is known to hold. */
  let { revision } = first
  let base = first.document ?? emptyDocument
  /** The text while no editor shows it. */
  let left = 'typed' in first ? first.typed : base
  let editor: Editor | undefined
  let schema: Schema | undefined
  /** A save whose answer never came may have got through. */
  let unanswered: RichDocument | undefined

  let isChanged = 'typed' in first
  let state: SaveState = { status: isChanged ? 'waiting' : 'saved' }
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

  /** Shows a merged text in place of the one in the editor, whose caret and Undo stay. */
  function show(merged: Node) {
    if (!editor) {
      left = merged.toJSON() as RichDocument
      return
    }
    const { state: shown, view } = editor
    const transaction = applyChanges(shown.tr, changesBetween(shown.doc, merged))
    view.dispatch(transaction.setMeta('addToHistory', false).setMeta(taken, true))
  }

  /** Brings in what others stored. */
  function take(stored: StoredText) {
    const theirs = stored.document ?? emptyDocument
    if (!schema) {
      if (isChanged) throw new Error('This text has to be opened to be saved.')
      left = theirs
    } else {
      if (!fitsSchema(theirs, schema)) {
        throw new Error('Someone added parts that this window doesn’t know. Reload it to go on.')
      }
      const read = (document: RichDocument) => schema!.nodeFromJSON(document)
      const other = read(theirs)
      const began = [base, ...(unanswered ? [unanswered] : [])].map(read)
      const [nearest] = began
        .map((node) => ({ node, distance: distanceBetween(node, other) }))
        .sort((a, b) => a.distance - b.distance)
      const merged = mergeTexts(nearest!.node, read(current()), other)
      show(merged)
      isChanged = !merged.eq(other)
    }
    unanswered = undefined
    base = theirs
    revision = stored.revision
  }

  async function save(): Promise<void> {
    while (isChanged) {
      isChanged = false
      const document = current()
      tell({ status: 'saving' })
      try {
        const answer = await store.save(revision, document)
        if (answer.isSaved) {
          base = document
          revision = answer.revision
          unanswered = undefined
          store.onSaved?.(document)
        } else {
          isChanged = true
          take(answer)
        }
        failures = 0
      } catch (error) {
        isChanged = true
        unanswered ??= document
        tell({ status: 'failed', reason: messageOf(error) })
        wait(retries[Math.min(failures++, retries.length - 1)]!)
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
    if (!isChanged) return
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
      state.status === 'saved' ? undefined : { revision, document: base, typed: current() },
    flush,

    /** Follows what is typed in an editor that shows `content()`, until the returned function ends it. */
    follow(shown: Editor): () => void {
      editor = shown
      schema = shown.schema
      const onTransaction = ({
        transaction,
      }: {
        transaction: { docChanged: boolean; getMeta: (key: string) => unknown }
      }) => {
        if (!transaction.docChanged || transaction.getMeta(taken)) return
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
        left = current()
        editor = undefined
        void flush()
      }
    },

    /** Brings in what was typed in another window that could not store it; false where it doesn't fit. */
    takeIn({ document, typed }: Draft): boolean {
      if (!schema || !fitsSchema(typed, schema)) return false
      const [began, theirs] = [document ?? emptyDocument, typed].map((text) =>
        schema!.nodeFromJSON(text),
      )
      show(mergeTexts(began!, schema.nodeFromJSON(current()), theirs!))
      isChanged = true
      tell({ status: 'waiting' })
      wait(0)
      return true
    },

    /** Told that the backend holds a newer revision. */
    async catchUp(newest: number): Promise<void> {
      await running
      // With something typed, the save that is due finds out by itself.
      if (newest <= revision || isChanged) return
      const stored = await store.read()
      if (stored.revision <= revision || running) return
      take(stored)
      if (isChanged) void flush()
    },
  }
}

/** How much has to be changed to get from one text to the other. */
const distanceBetween = (a: Node, b: Node) =>
  applyChanges(new Transform(a), changesBetween(a, b)).mapping.maps.reduce((sum, map) => {
    let size = 0
    map.forEach((from, to, newFrom, newTo) => {
      size += to - from + newTo - newFrom
    })
    return sum + size
  }, 0)

import { type Command, useCommands } from '#core/ui/commands.ts'
import { isOverlayOpen } from '#core/ui/keyboardScope.ts'
import { counted } from '#core/ui/notation.ts'
import { toast } from '#core/ui/toast.tsx'
import { type KeptChange, type KeptRow, stepsOf } from './keptChange.ts'
import type { Step } from './keptList.ts'
import { openUndoHistory } from './undoHistory.ts'
import { useUndoShortcuts } from './useUndoHistory.ts'

/** As long as the offer stands on screen. */
const undoWindow = 8000
/** Saves of one text that come closer than this are one step. */
const typingPause = 5000

/** What was done in this window's lists, whichever they are. */
const history = openUndoHistory()
const toasts = new Map<string, string | number>()
/** The step that is being made: all that one press changes is taken back together. */
let begun: { id: string; steps: Step[]; fields: string; at: number } | undefined
let isRecent = false
let isLeftOut = false

/** The field in which somebody writes. A gesture that changes several, such as both of a place, is a step of its own. */
function fieldsOf<Row extends KeptRow>({ added, removed, changed }: KeptChange<Row>): string {
  const [one, more] = [...(changed ?? [])]
  if (added?.length || removed?.length || !one || more) return ''
  const fields = Object.keys(one[1])
  return fields.length === 1 ? `${one[0]} ${fields[0]}` : ''
}

/** What a change does, for whoever takes it back. Asked before it is made: a deleted row has no name afterwards. */
export function wordsFor<Row extends KeptRow>(
  change: KeptChange<Row>,
  kind: { nameOf: (row: Row) => string | undefined },
  rowOf: (id: string) => Row | undefined,
): string {
  const { added = [], removed = [] } = change
  const [id, ...others] = stepsOf(change).keys()
  const first = added[0] ?? (id ? rowOf(id) : undefined)
  const name = (first && kind.nameOf(first)) || 'Untitled'
  const verb = added.length ? 'Added' : removed.length ? 'Deleted' : 'Changed'
  return `${verb} “${name}”${others.length ? ` and ${counted(others.length, 'other')}` : ''}`
}

/** What is done next is a step of its own, though it may change the same fields: a second drag is no typing. */
export function beginStep(): void {
  if (begun) begun.fields = ''
}

/** Enters a change of a list. `isOpen` says whether the list is still on screen. */
export function recordStep<Row extends KeptRow>(
  change: KeptChange<Row>,
  step: Step,
  description: string,
  isOpen: () => boolean,
): void {
  if (isLeftOut) return
  const fields = fieldsOf(step.change ?? change)
  const isSameText =
    fields !== '' &&
    begun?.fields === fields &&
    Date.now() - begun.at < typingPause &&
    history.newest('undo')?.id === begun.id
  if (begun && (isRecent || isSameText)) {
    begun.steps.push(step)
    begun.at = Date.now()
    if (!isSameText) begun.fields = ''
  } else {
    const steps = [step]
    const id = history.pushAction({
      description,
      isOpen,
      // Without a connection they are stored later, and the next step needn't wait for them.
      undo: () => {
        for (const each of steps.toReversed()) each.undo().catch(() => {})
      },
      redo: () => {
        for (const each of steps) each.redo().catch(() => {})
      },
    })
    begun = { id, steps, fields, at: Date.now() }
  }
  const { id, steps } = begun
  // What was refused is taken back already, or waits for its author.
  step.stored.catch(() => {
    steps.splice(steps.indexOf(step), 1)
    if (steps.length === 0) history.forgetAction(id)
  })
  isRecent = true
  queueMicrotask(() => {
    isRecent = false
  })
}

/** Changes that are no step to take back, such as the rows of a file. */
export function leaveOut<T>(run: () => T): T {
  const before = isLeftOut
  isLeftOut = true
  try {
    return run()
  } finally {
    isLeftOut = before
  }
}

/** Tells what was done, and offers the way back for a few seconds. What a list changed can go back later, too. */
export function offerUndo(label: string, undo: () => unknown): void {
  const end = Date.now() + undoWindow
  let id = isRecent ? begun?.id : undefined
  if (id) history.changeAction(id, { description: label, undo: () => void undo() })
  else id = history.pushAction({ description: label, undo, isOpen: () => Date.now() < end })
  const onClick = () => void goBack('Action undone', id)
  toasts.set(id, toast.message(label, { duration: undoWindow, action: { label: 'Undo', onClick } }))
}

async function goBack(told: string, id?: string) {
  const entry = await history.undo(id)
  if (!entry) return
  toast.dismiss(toasts.get(entry.id))
  toasts.delete(entry.id)
  toast.success(told, { id: 'undone', description: entry.description })
}

async function goOn() {
  const entry = await history.redo()
  if (entry) toast.success('Done again', { id: 'undone', description: entry.description })
}

const keys = {
  undo: () => goBack('Action undone (Ctrl+Z)'),
  redo: goOn,
  // Behind a dialog nobody would see it.
  get canUndo() {
    return !isOverlayOpen()
  },
  get canRedo() {
    return !isOverlayOpen()
  },
}
// Their keys are followed apart, since in a text they belong to what is typed there.
const commands: Command[] = [
  { id: 'undo', label: 'Undo', run: keys.undo },
  { id: 'redo', label: 'Redo', run: keys.redo },
]

/** For a field that has the keyboard all the time, once there is nothing of its own to take back. */
export const takeBack = keys.undo
export const doAgain = keys.redo

/** The keys that take back what was done in lists, and do it again. */
export function useUndoKey(): void {
  useCommands(commands)
  useUndoShortcuts(keys)
}

import { type Command, useCommands } from '#core/ui/commands.ts'
import { toast } from '#core/ui/toast.tsx'

interface UndoEntry {
  /** Of the message that offers it. */
  toast: string | number
  label: string
  undo: () => unknown
  timestamp: number
}

/** As long as the offer stands on screen, ⌘Z takes it too. */
const undoWindow = 8000
const mostEntries = 20
let history: UndoEntry[] = []

/** Tells what was done, and offers the way back for a few seconds. */
export function offerUndo(label: string, undo: () => unknown): void {
  const entry: UndoEntry = {
    label,
    undo,
    timestamp: Date.now(),
    toast: toast.message(label, {
      duration: undoWindow,
      action: { label: 'Undo', onClick: () => goBack(entry, 'Action undone') },
    }),
  }
  history = [entry, ...history].slice(0, mostEntries)
}

function goBack(entry: UndoEntry, told: string) {
  if (!history.includes(entry)) return
  history = history.filter((each) => each !== entry)
  toast.dismiss(entry.toast)
  entry.undo()
  toast.success(told)
}

const newest = () => history.find(({ timestamp }) => Date.now() - timestamp < undoWindow)

const undoCommand: Command = {
  id: 'undo',
  label: 'Undo',
  shortcut: '⌘Z',
  run: () => {
    const entry = newest()
    if (entry) goBack(entry, 'Action undone (Ctrl+Z)')
  },
}

export const useUndoKey = () => useCommands([undoCommand])

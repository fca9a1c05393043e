import {
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import { guardClose } from '#core/desktop/closeGuards.ts'
import { confirm, type Question } from '#core/ui/confirm.tsx'
import { publishGuard } from './unsavedChanges.ts'

/** What is asked of whoever leaves: a sentence about what would be lost, or other words altogether. */
type LeaveQuestion = string | Question

interface UnsavedChanges {
  isDirty: boolean
  setDirty: (source: string, dirty: boolean, question?: LeaveQuestion) => void
  /** True to go on and drop the edits. */
  confirmLeave: () => Promise<boolean>
}

const UnsavedChangesContext = createContext<UnsavedChanges | undefined>(undefined)

export function useUnsavedChanges(): UnsavedChanges {
  const changes = useContext(UnsavedChangesContext)
  if (!changes) throw new Error('useUnsavedChanges must be used within an UnsavedChangesGuard')
  return changes
}

const settingsQuestion =
  'You have unsaved settings changes on this panel. Leaving will discard them.'

/** Keeps typed work from being lost without a question. */
export function UnsavedChangesGuard({ children }: { children: ReactNode }) {
  /** What is typed and not saved, each with the question to ask. */
  const edits = useRef(new Map<string, LeaveQuestion>())
  const [isDirty, setIsDirty] = useState(false)

  const setDirty = useCallback(
    (source: string, dirty: boolean, question: LeaveQuestion = settingsQuestion) => {
      if (dirty) edits.current.set(source, question)
      else edits.current.delete(source)
      setIsDirty(edits.current.size > 0)
    },
    [],
  )

  const confirmLeave = useCallback(async () => {
    const [question] = edits.current.values()
    if (question === undefined) return true
    const leave = await confirm({
      title: 'Discard unsaved changes?',
      confirmLabel: 'Discard changes',
      cancelLabel: 'Keep editing',
      destructive: true,
      ...(typeof question === 'string' ? { description: question } : question),
    })
    if (leave) {
      edits.current.clear()
      setIsDirty(false)
    }
    return leave
  }, [])

  useEffect(
    () => publishGuard({ isDirty: () => edits.current.size > 0, confirmLeave }),
    [confirmLeave],
  )
  useEffect(() => guardClose(confirmLeave), [confirmLeave])

  useEffect(() => {
    if (!isDirty) return
    const hold = (event: BeforeUnloadEvent) => event.preventDefault()
    window.addEventListener('beforeunload', hold)
    return () => window.removeEventListener('beforeunload', hold)
  }, [isDirty])

  const changes = useMemo(
    () => ({ isDirty, setDirty, confirmLeave }),
    [isDirty, setDirty, confirmLeave],
  )
  return <UnsavedChangesContext value={changes}>{children}</UnsavedChangesContext>
}

/**
 * Reports whether a screen holds edits that were not saved, under a name of its own. Whoever goes
 * elsewhere is asked first, with the question given or the one for settings.
 */
export function useDirtyFlag(source: string, dirty: boolean, question?: LeaveQuestion): void {
  const { setDirty } = useUnsavedChanges()
  useEffect(() => {
    setDirty(source, dirty, question)
    return () => setDirty(source, false)
  }, [source, dirty, question, setDirty])
}

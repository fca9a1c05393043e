import { useDirtyFlag, useUnsavedChanges } from '#core/frame/UnsavedChangesGuard.tsx'
import { useConfirm } from './useConfirm.ts'
import { useDirtySnapshot } from './useDirtySnapshot.ts'

const question = "You have changes that aren't saved. Leaving will discard them."

interface DialogDirtyGuard {
  open: boolean
  onOpenChange: (open: boolean) => void
  /** What is being edited. */
  current: unknown
  resetKey?: string
  prompt?: string
  /** Closes without a question, as after saving. */
  bypass?: boolean
}

/** Asks before a dialog with edits is closed. */
export function useDialogDirtyGuard({
  open,
  onOpenChange,
  current,
  resetKey = '',
  prompt = question,
  bypass = false,
}: DialogDirtyGuard) {
  const confirm = useConfirm()
  const dirty = useDirtySnapshot(current, `${resetKey}::${open ? 'open' : 'closed'}`)
  const guardedOpenChange = async (next: boolean) => {
    if (next || !dirty || bypass) return onOpenChange(next)
    const leave = await confirm({
      title: 'Discard changes?',
      description: prompt,
      confirmLabel: 'Discard changes',
      cancelLabel: 'Keep editing',
    })
    if (leave) onOpenChange(false)
  }
  return { guardedOpenChange, requestClose: () => guardedOpenChange(false), dirty }
}

/** Asks before a section with edits is left, by whichever way. */
export const useLeaveGuard = (key: string, dirty: boolean, prompt = question): void =>
  useDirtyFlag(key, dirty, prompt)

/** What a settings panel reports its edits to; the frame stands around every panel with it. */
export const useSettingsDirty = useUnsavedChanges

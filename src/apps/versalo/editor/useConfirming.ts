/*
 * Stands between the wish to confirm and the editor's own confirming. The active segment is
 * checked first; issues are kept as a question, which is then dismissed or overruled.
 */
import { useState } from 'react'
import { checkSegment, type QaIssue } from '../qa/runQaChecks.ts'
import type { Segment } from '../records/segments.ts'
import type { Editor } from './useEditor.ts'

/**
 * Taken from the signature of `checkSegment`, so these options follow it when it changes.
 */
type CheckArguments = Parameters<typeof checkSegment>

interface ConfirmingOptions {
  editor: Editor
  rules: CheckArguments[1]
  terms: CheckArguments[2]
  languages: CheckArguments[3]
  /** Whether somebody wants to hear of issues first. */
  isChecked: boolean
}

/** Confirms the segment in front, and asks before where the checks find something. */
export function useConfirming({ editor, rules, terms, languages, isChecked }: ConfirmingOptions) {
  const [asked, setAsked] = useState<{ segment: Segment; issues: QaIssue[]; goesOn: boolean }>()
  const { active, typed } = editor
  // Whoever went on to another one has decided.
  const warning = asked?.segment.id === active?.id ? asked : undefined

  const finish = (id: string, goesOn: boolean) => {
    setAsked(undefined)
    editor.confirm(id)
    if (goesOn) editor.goToNext()
  }
  return {
    warning,
    dismiss: () => setAsked(undefined),
    confirmAnyway: () => warning && finish(warning.segment.id, warning.goesOn),
    confirm(goesOn: boolean) {
      if (!active) return
      // The field may be ahead of the stored text, which is written after a pause, so the check
      // reads what is being typed.
      const own = typed.current?.id === active.id ? typed.current.text : active.target_text
      const issues = isChecked
        ? checkSegment({ ...active, target_text: own }, rules, terms, languages)
        : []
      // Mere `info` doesn't hold anything up, and an empty list passes as well.
      if (issues.every(({ severity }) => severity === 'info')) finish(active.id, goesOn)
      else setAsked({ segment: active, issues, goesOn })
    },
  }
}

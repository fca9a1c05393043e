import type { Editor } from '@tiptap/core'
import { useCallback, useEffect, useRef, useState } from 'react'
import { useAiCall } from '#core/ai/useAiCall.ts'
import { useAiReady } from '#core/ai/useAiReady.ts'
import { placeOfIssue, showWritingIssues } from '#core/richText/writingIssues.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { docText } from '#lib/richText/docText.ts'
import type { RichDocument } from '#lib/richText/document.ts'
import type { CheckIssue } from '#lib/writing/issues.ts'
import { checkText } from './checkText.ts'
import { useIgnored } from './useIgnored.ts'
import { useProseloSettings } from './useProseloSettings.ts'

/** How long a writer rests before the text is checked by itself. */
const pause = 1500

/** Whether a finding stands in code, which has its own spelling. */
function isInCode({ state: { doc, schema } }: Editor, from: number, to: number): boolean {
  const { code } = schema.marks
  return (
    doc.resolve(from).parent.type.spec.code === true ||
    (code !== undefined && doc.rangeHasMark(from, to, code))
  )
}

/** Checks the text of an editor, marks there what was found, and mends it. */
export function useEditorCheck(editor: Editor) {
  const { settings } = useProseloSettings()
  const hasModel = useAiReady()
  const { currentWorkspace } = useWorkspace()
  const { ignore, isIgnored } = useIgnored()
  const [issues, setIssues] = useState<readonly CheckIssue[]>()
  const [selectedIssueId, selectIssue] = useState<string>()

  const show = useCallback(
    (found: readonly CheckIssue[]) => {
      const forget = (ids: string[]) =>
        setIssues((before) => before?.filter(({ id }) => !ids.includes(id)))
      showWritingIssues(editor, found, forget)
      // What was typed since the question was sent may have mended some.
      const placed = found.filter(({ id }) => {
        const place = placeOfIssue(editor, id)
        return place && !isInCode(editor, place.from, place.to)
      })
      if (placed.length < found.length) showWritingIssues(editor, placed, forget)
      setIssues(placed)
    },
    [editor],
  )

  const { run, isRunning, error, result } = useAiCall(
    (text: string, signal) =>
      checkText(
        {
          workspaceId: currentWorkspace?.id,
          text,
          language: settings.defaultLanguage,
          model: settings.defaultModel,
          settings,
          hasModel,
        },
        signal,
      ),
    ({ analysis }) => {
      if (!editor.isDestroyed) show(analysis.issues.filter((issue) => !isIgnored(issue)))
    },
  )

  const check = useCallback(() => {
    const { text } = docText(editor.getJSON() as RichDocument)
    if (text.trim()) run(text)
    else show([])
  }, [editor, run, show])

  const latest = useRef(check)
  latest.current = check
  useEffect(() => {
    latest.current()
    return () => {
      if (!editor.isDestroyed) showWritingIssues(editor, [])
    }
  }, [editor])
  useEffect(() => {
    if (!settings.autoAnalyze) return
    let timer: ReturnType<typeof setTimeout> | undefined
    const wait = () => {
      clearTimeout(timer)
      timer = setTimeout(() => latest.current(), pause)
    }
    editor.on('update', wait)
    return () => {
      clearTimeout(timer)
      editor.off('update', wait)
    }
  }, [editor, settings.autoAnalyze])

  useEffect(() => {
    const { dom } = editor.view
    const box = dom.parentElement
    if (box) box.dataset.issueStyle = settings.highlightStyle
    const choose = ({ target }: MouseEvent) => {
      const marked = target instanceof Element && target.closest('[data-issue-id]')
      if (marked) selectIssue(marked.getAttribute('data-issue-id') ?? undefined)
    }
    dom.addEventListener('click', choose)
    return () => dom.removeEventListener('click', choose)
  }, [editor, settings.highlightStyle])

  /** Mends from the end on and in one step, so that a single undo takes it back. */
  const fix = (fixed: readonly { issue: CheckIssue; correction: string }[]) => {
    const { tr } = editor.state
    const places = fixed.flatMap(({ issue, correction }) => {
      const place = placeOfIssue(editor, issue.id)
      return place ? [{ ...place, correction }] : []
    })
    for (const { from, to, correction } of places.sort((a, b) => b.from - a.from)) {
      tr.insertText(correction, from, to)
    }
    editor.view.dispatch(tr)
    const ids = new Set(fixed.map(({ issue }) => issue.id))
    setIssues((before) => before?.filter(({ id }) => !ids.has(id)))
  }

  return {
    settings,
    issues,
    isRunning,
    error,
    checked: result,
    check,
    selectedIssueId,
    onSelectIssue(id: string) {
      selectIssue(id)
      const place = placeOfIssue(editor, id)
      if (place) editor.chain().setTextSelection(place).scrollIntoView().run()
    },
    onApplyFix: (issue: CheckIssue, correction = issue.correction) => fix([{ issue, correction }]),
    onFixAll: () => fix((issues ?? []).map((issue) => ({ issue, correction: issue.correction }))),
    onIgnoreIssue(issue: CheckIssue) {
      ignore(issue)
      show((issues ?? []).filter(({ id }) => id !== issue.id))
    },
  }
}

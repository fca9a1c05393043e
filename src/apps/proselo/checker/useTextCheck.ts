import { useEffect, useRef, useState } from 'react'
import { useAiCall } from '#core/ai/useAiCall.ts'
import { useAiReady } from '#core/ai/useAiReady.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { prepareEnglish } from '#core/writing/checkEnglish.ts'
import { type Checked, checkText } from '#core/writing/checkText.ts'
import { useIgnored } from '#core/writing/useIgnored.ts'
import { useProseloSettings } from '#core/writing/useProseloSettings.ts'
import { scoreOf } from '#lib/writing/analysis.ts'
import { applyAllFixes, applyFix, type CheckIssue } from '#lib/writing/issues.ts'
import { type CheckHistoryEntry, useCheckHistory } from '../history/useCheckHistory.ts'
import { signal } from './celebrate.ts'

/** How long a writer rests before the text is checked by itself. */
const pause = 1500

/** A text with what was found in it, and everything that is done to both. */
export function useTextCheck() {
  const { settings } = useProseloSettings()
  const { addEntry } = useCheckHistory()
  const hasModel = useAiReady()
  const { currentWorkspace } = useWorkspace()
  const { ignore, isIgnored } = useIgnored()
  const [text, setText] = useState('')
  const [language, setLanguage] = useState(settings.defaultLanguage)
  const [model, setModel] = useState(settings.defaultModel)
  const [checked, setChecked] = useState<Checked & { isRecalled?: boolean }>()
  const [selectedIssueId, selectIssue] = useState<string>()
  useEffect(() => {
    if (!hasModel) prepareEnglish()
  }, [hasModel])
  const { run, stop, isRunning, error } = useAiCall(
    (asked: { text: string; language: string; model: string }, stopped) =>
      checkText({ ...asked, workspaceId: currentWorkspace?.id, settings, hasModel }, stopped),
    (found, asked) => {
      addEntry(asked.text, found.analysis, asked.language, asked.model)
      const issues = found.analysis.issues.filter((issue) => !isIgnored(issue))
      const score = scoreOf(asked.text, issues)
      setChecked({ ...found, analysis: { ...found.analysis, issues, score } })
      selectIssue(undefined)
    },
  )
  const analysis = checked?.analysis

  const analyze = () => {
    if (text.trim() && !isRunning) run({ text, language, model })
  }

  /** What is left after some of it was mended or ignored. */
  const go = (next: string, issues: CheckIssue[]) => {
    setText(next)
    setChecked(
      (before) =>
        before && {
          ...before,
          analysis: { ...before.analysis, issues, score: scoreOf(next, issues) },
        },
    )
  }
  const fix = (issue: CheckIssue, correction?: string) => {
    if (!analysis) return
    const after = applyFix(text, analysis.issues, issue, correction)
    go(after.text, after.issues)
    signal(settings, after.issues.length === 0 ? 'done' : 'fixed')
  }

  const change = (next: string) => {
    stop()
    setText(next)
    setChecked(undefined)
  }

  const latest = useRef(analyze)
  latest.current = analyze
  const isUnchecked = text.trim() !== '' && !checked
  useEffect(() => {
    if (!settings.autoAnalyze || !isUnchecked || !text) return
    const timer = setTimeout(() => latest.current(), pause)
    return () => clearTimeout(timer)
  }, [settings.autoAnalyze, isUnchecked, text])

  return {
    settings,
    text,
    change,
    language,
    setLanguage,
    model,
    setModel,
    isAnalyzing: isRunning,
    error,
    checked,
    analysis,
    analyze,
    selectedIssueId,
    selectIssue,
    fix,
    fixAll() {
      if (!analysis?.issues.length) return
      go(applyAllFixes(text, analysis.issues), [])
      signal(settings, 'done')
    },
    ignore(issue: CheckIssue) {
      ignore(issue)
      if (analysis) {
        go(
          text,
          analysis.issues.filter(({ id }) => id !== issue.id),
        )
      }
    },
    open(entry: CheckHistoryEntry) {
      stop()
      setText(entry.text)
      setLanguage(entry.language)
      setModel(entry.model)
      setChecked({ analysis: entry.analysis, isRecalled: true })
      selectIssue(undefined)
    },
  }
}

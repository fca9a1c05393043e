import { CircleCheckBig } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { Spinner } from '#core/ui/Spinner.tsx'
import { type IssueActions, IssueList } from '#core/writing/IssueList.tsx'
import { useProseloSettings } from '#core/writing/useProseloSettings.ts'
import type { CheckAnalysis } from '#lib/writing/analysis.ts'
import type { CheckIssue } from '#lib/writing/issues.ts'
import type { Direction } from '#lib/writing/proselo.ts'
import { CheckReadyState } from './CheckReadyState.tsx'
import { ScoreRing } from './ScoreRing.tsx'

interface ResultsPanelProps extends IssueActions {
  isAnalyzing: boolean
  analysis: CheckAnalysis | undefined
  issues: readonly CheckIssue[]
  /** Who has checked the text. */
  summary: ReactNode
  /** Whether no model has read the text. */
  isRough: boolean
  onFixAll: () => void
  textDirection: Direction
}

/** The score of a text and what there is to mend. */
export function ResultsPanel({
  isAnalyzing,
  analysis,
  issues,
  summary,
  isRough,
  onFixAll,
  textDirection,
  ...actions
}: ResultsPanelProps) {
  const { settings } = useProseloSettings()
  if (isAnalyzing) {
    return (
      <div role="status" className="flex flex-col items-center gap-1 py-16 text-center">
        <Spinner className="mb-2 size-6 text-primary" />
        <p className="font-medium">Analyzing your text</p>
        <p className="text-muted-foreground">Checking grammar, spelling & style...</p>
      </div>
    )
  }
  return (
    <div className="flex flex-col gap-4">
      {settings.showScoreRing && <ScoreRing score={analysis?.score} isRough={isRough} />}
      {!analysis && <CheckReadyState />}
      {analysis && issues.length === 0 && (
        <EmptyHint
          icon={CircleCheckBig}
          title="Nothing to mend"
          hint={
            isRough
              ? 'It was checked by rules alone, which don’t catch everything.'
              : 'Your text is fine as it stands.'
          }
        />
      )}
      {analysis && issues.length > 0 && (
        <>
          <div className="flex items-center gap-2">
            <p role="status" className="flex-1 font-medium">
              {issues.length} {issues.length === 1 ? 'issue' : 'issues'}
            </p>
            <Button size="sm" onClick={onFixAll}>
              Fix all
            </Button>
          </div>
          <div dir={textDirection}>
            <IssueList
              {...actions}
              issues={issues}
              grouping={settings.issueGrouping}
              isCompact={settings.compactView}
            />
          </div>
        </>
      )}
      {analysis && summary}
    </div>
  )
}

/*
 * Shows the AI's assessment of one clause in a panel that can be closed. It keeps no state: the
 * caller passes the analysis and the loading flag, and these decide between nothing, a spinner and
 * the full result with score, explanation and lists.
 */
import { X } from 'lucide-react'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Spinner } from '#core/ui/Spinner.tsx'
import type { ClauseAnalysis } from '../ai-suite/contractAi.ts'
import { RiskLevelBadge } from '../parts/looks.tsx'
import { RiskScoreRing } from './RiskScoreRing.tsx'

interface ClauseAnalysisPanelProps {
  title: string
  analysis: ClauseAnalysis | undefined
  isLoading: boolean
  onClose: () => void
}

/**
 * Null, undefined and an empty list all render nothing, so no heading stands alone. The text of an
 * item is its key, so items should differ from each other.
 */
const List = ({ title, items }: { title: string; items: readonly string[] | null | undefined }) =>
  items?.length ? (
    <div>
      <p className="font-medium">
        {title} ({items.length})
      </p>
      <ul className="list-disc pl-5 text-muted-foreground">
        {items.map((item) => (
          <li key={item}>{item}</li>
        ))}
      </ul>
    </div>
  ) : null

export function ClauseAnalysisPanel({
  title,
  analysis,
  isLoading,
  onClose,
}: ClauseAnalysisPanelProps) {
  // An analysis that ended without a result takes the panel away, even if the caller still has the
  // clause chosen. Further down the spinner depends on the missing analysis and not on isLoading,
  // so an earlier result stays readable while a new one is awaited.
  if (!analysis && !isLoading) return null
  return (
    <section
      aria-label="AI Risk Analysis"
      className="relative flex animate-appear flex-col gap-3 rounded-lg border bg-card p-4"
    >
      <IconButton
        icon={X}
        size="icon-sm"
        label="Close"
        className="absolute top-2 right-2"
        onClick={onClose}
      />
      {!analysis ? (
        <p className="flex items-center gap-2">
          <Spinner /> Analyzing clause with AI...
        </p>
      ) : (
        <>
          <div className="flex items-start gap-4 pr-8">
            <RiskScoreRing size="lg" score={analysis.risk_score} />
            <div className="min-w-0">
              <p className="flex flex-wrap items-center gap-2">
                <span className="font-semibold">AI Risk Analysis</span>
                <RiskLevelBadge level={analysis.risk_level} />
                <span className="text-muted-foreground">{title}</span>
              </p>
              <p className="mt-1">{analysis.explanation}</p>
            </div>
          </div>
          {analysis.plain_language && (
            <div className="rounded-md bg-muted p-3">
              <p className="font-medium text-muted-foreground text-xs">In plain language</p>
              <p>{analysis.plain_language}</p>
            </div>
          )}
          <List title="Risk Factors" items={analysis.issues} />
          <List title="Suggestions" items={analysis.suggestions} />
        </>
      )}
    </section>
  )
}

import { PenLine, SpellCheck } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { Spinner } from '#core/ui/Spinner.tsx'
import { type CheckAnalysis, wordsIn } from '#lib/writing/analysis.ts'
import type { Direction } from '#lib/writing/proselo.ts'
import { ReadabilityBadge } from './ReadabilityBadge.tsx'

interface TextInputPanelProps {
  inputText: string
  onInputChange: (text: string) => void
  textDirection: Direction
  isAnalyzing: boolean
  analysis: CheckAnalysis | undefined
  hasIssues: boolean
  onAnalyze: () => void
  /** Leads from the marked text back to the field. */
  onEditText: () => void
  renderHighlightedText: () => ReactNode
}

/** The text that is checked, with its figures above it. */
export function TextInputPanel({
  inputText,
  onInputChange,
  textDirection,
  isAnalyzing,
  analysis,
  hasIssues,
  onAnalyze,
  onEditText,
  renderHighlightedText,
}: TextInputPanelProps) {
  const words = wordsIn(inputText)
  const textClass = cn(
    'min-h-0 w-full flex-1 overflow-y-auto whitespace-pre-wrap bg-transparent px-5 py-4 text-base leading-relaxed outline-none',
    textDirection === 'rtl' && 'text-right',
  )
  return (
    <section
      aria-label="Text"
      className="flex min-h-0 flex-1 flex-col overflow-hidden rounded-lg border bg-card focus-within:border-ring"
    >
      <div className="flex min-h-10 shrink-0 flex-wrap items-center gap-x-4 gap-y-1 whitespace-nowrap border-b px-5 py-1.5 text-muted-foreground text-xs tabular-nums">
        <span>{words} words</span>
        <span>{inputText.length} chars</span>
        <span>{Math.max(1, Math.ceil(words / 200))} min read</span>
        <span className="flex-1" />
        <ReadabilityBadge readability={analysis?.readability} />
      </div>
      {hasIssues ? (
        <div dir={textDirection} className={textClass}>
          {renderHighlightedText()}
        </div>
      ) : (
        <textarea
          // biome-ignore lint/a11y/noAutofocus: the screen is there to be written in.
          autoFocus
          aria-label="Text to check"
          dir={textDirection}
          spellCheck={false}
          value={inputText}
          onChange={(event) => onInputChange(event.target.value)}
          placeholder="Start typing or paste your text here..."
          className={cn(textClass, 'resize-none')}
        />
      )}
      <div className="flex shrink-0 items-center justify-end gap-2 border-t px-3 py-2.5">
        {hasIssues && (
          <Button variant="outline" onClick={onEditText}>
            <PenLine aria-hidden /> Edit Text
          </Button>
        )}
        <Button disabled={!inputText.trim() || isAnalyzing} onClick={onAnalyze}>
          {isAnalyzing ? <Spinner /> : <SpellCheck aria-hidden />}
          {isAnalyzing ? 'Analyzing...' : 'Check Text'}
        </Button>
      </div>
    </section>
  )
}

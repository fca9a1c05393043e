import { useMemo } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { cn } from '#core/ui/cn.ts'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { analyzeDocumentText } from '../text/analyzeDocumentText.ts'
import type { TextStats } from '../text/useTextStats.ts'

interface DocumentStatisticsDialogProps extends TextStats {
  open: boolean
  onOpenChange: (open: boolean) => void
}

const colours: Record<string, string> = {
  Easy: 'text-success',
  Standard: 'text-primary',
  Difficult: 'text-warning',
  'Very Difficult': 'text-destructive',
}

export const DocumentStatisticsDialog = ({
  open,
  onOpenChange,
  ...stats
}: DocumentStatisticsDialogProps) => (
  <Dialog open={open} onOpenChange={onOpenChange} title="Document Statistics" size="sm">
    <DialogBody>{open && <Statistics {...stats} />}</DialogBody>
  </Dialog>
)

function Statistics({ content, wordCount, charCount, paragraphCount, readingTime }: TextStats) {
  const analysis = useMemo(() => analyzeDocumentText(content), [content])
  const { fleschScore, readabilityLevel, topWords } = analysis
  return (
    <div className="flex flex-col gap-4">
      <dl className="grid grid-cols-3 max-sm:grid-cols-2 gap-2">
        <Tile label="Words" value={writeFigure(wordCount)} />
        <Tile label="Characters" value={writeFigure(charCount)} />
        <Tile label="Paragraphs" value={paragraphCount} />
        <Tile label="Sentences" value={analysis.sentenceCount} />
        <Tile label="Unique Words" value={analysis.uniqueWords} />
        <Tile label="Reading Time" value={readingTime} />
      </dl>
      <div>
        <div className="mb-1.5 flex justify-between">
          <span>Readability Score</span>
          <span className={cn('font-medium', colours[readabilityLevel])}>
            {fleschScore} - {readabilityLevel}
          </span>
        </div>
        <div aria-hidden className="h-1.5 overflow-hidden rounded-full bg-accent">
          <div className="h-full rounded-full bg-primary" style={{ width: `${fleschScore}%` }} />
        </div>
        <div aria-hidden className="mt-1 flex justify-between text-muted-foreground text-xs">
          <span>Very Difficult</span>
          <span>Easy</span>
        </div>
      </div>
      <dl className="grid grid-cols-2 gap-2">
        <Tile label="Avg Word Length" value={analysis.avgWordLength} />
        <Tile label="Avg Sentence Length" value={analysis.avgSentenceLength} />
      </dl>
      {topWords.length > 0 && (
        <div>
          <h3 className="mb-1.5 font-medium">Most Used Words</h3>
          <div className="flex flex-wrap gap-1.5">
            {topWords.map(([word, count]) => (
              <Badge key={word}>
                {word} ×{count}
              </Badge>
            ))}
          </div>
        </div>
      )}
    </div>
  )
}

const Tile = ({ label, value }: { label: string; value: string | number }) => (
  <div className="flex flex-col-reverse rounded-md border px-3 py-2">
    <dt className="text-muted-foreground text-xs">{label}</dt>
    <dd className="font-semibold text-lg tabular-nums">{value}</dd>
  </div>
)

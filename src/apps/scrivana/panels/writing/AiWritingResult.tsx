import { ArrowDownToLine, Copy, Replace, RotateCw, Trash2 } from 'lucide-react'
import { useEffect, useMemo, useRef } from 'react'
import { RichText } from '#core/richText/RichText.tsx'
import { Button } from '#core/ui/Button.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Spinner } from '#core/ui/Spinner.tsx'
import { fromMarkdown } from '#lib/richText/fromMarkdown.ts'

interface AiWritingResultProps {
  /** Markdown. */
  displayContent: string
  isLoading: boolean
  /** What is being done, in the words of its button. */
  activeAction?: string
  onReplace: () => void
  onInsertBelow: () => void
  onCopy: () => void
  onRetry: () => void
  onDiscard: () => void
}

export function AiWritingResult({
  displayContent,
  isLoading,
  activeAction,
  onReplace,
  onInsertBelow,
  onCopy,
  onRetry,
  onDiscard,
}: AiWritingResultProps) {
  const area = useRef<HTMLDivElement>(null)
  const content = useMemo(() => fromMarkdown(displayContent), [displayContent])
  // biome-ignore lint/correctness/useExhaustiveDependencies: what arrives last stays in view.
  useEffect(() => {
    area.current?.scrollTo({ top: area.current.scrollHeight })
  }, [displayContent, isLoading])
  return (
    <section aria-label="Result" className="flex flex-col gap-2.5 rounded-lg border bg-card p-3">
      <h3 className="font-medium">
        <span role="status" className="flex items-center gap-2">
          {isLoading && <Spinner />}
          {isLoading ? `Generating${activeAction ? `: ${activeAction}` : ''}...` : 'Result'}
        </span>
      </h3>
      {displayContent && (
        <div ref={area} className="max-h-80 overflow-y-auto text-sm">
          <RichText content={content} />
        </div>
      )}
      {!isLoading && (
        <>
          <div className="grid grid-cols-2 gap-1.5">
            <Button size="sm" variant="outline" onClick={onReplace}>
              <Replace aria-hidden /> Replace
            </Button>
            <Button size="sm" variant="outline" onClick={onInsertBelow}>
              <ArrowDownToLine aria-hidden /> Insert Below
            </Button>
          </div>
          <div className="flex gap-1">
            <Button size="sm" variant="ghost" onClick={onCopy}>
              <Copy aria-hidden /> Copy
            </Button>
            <Button size="sm" variant="ghost" onClick={onRetry}>
              <RotateCw aria-hidden /> Retry
            </Button>
            <IconButton
              icon={Trash2}
              size="icon-sm"
              label="Discard"
              className="ml-auto"
              onClick={onDiscard}
            />
          </div>
        </>
      )}
    </section>
  )
}

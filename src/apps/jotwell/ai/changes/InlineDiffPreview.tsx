import { useMemo } from 'react'
import { type DiffOperation, diffWords } from './diffWords.ts'

interface InlineDiffPreviewProps {
  /** The current text. */
  original: string
  proposed: string
}

const wordsIn = (operations: readonly DiffOperation[], type: DiffOperation['type']) =>
  operations.reduce(
    (sum, operation) =>
      operation.type === type ? sum + (operation.text.match(/\S+/g)?.length ?? 0) : sum,
    0,
  )

/** A proposed text, with what it changes in the current one. */
export function InlineDiffPreview({ original, proposed }: InlineDiffPreviewProps) {
  const { operations, added, removed } = useMemo(() => {
    const found = diffWords(original, proposed)
    return {
      operations: found,
      added: wordsIn(found, 'insert'),
      removed: wordsIn(found, 'delete'),
    }
  }, [original, proposed])
  return (
    <div className="flex flex-col gap-1.5 text-sm">
      <p className="flex gap-1.5 text-muted-foreground text-xs">
        Proposed change <span aria-hidden>·</span>
        {added === 0 && removed === 0 ? (
          'no changes'
        ) : (
          <>
            <span className="text-success">+{added}</span>
            <span className="text-destructive">−{removed}</span>
          </>
        )}
      </p>
      <section
        aria-label="Inline diff preview"
        className="max-h-48 overflow-y-auto whitespace-pre-wrap break-words rounded-md border bg-field px-2.5 py-1.5"
      >
        {operations.length === 0 && '(empty)'}
        {operations.map(({ type, text }, i) => {
          // biome-ignore-start lint/suspicious/noArrayIndexKey: the pieces have no names and keep no state.
          if (type === 'delete') {
            return (
              <del key={i} className="bg-destructive-tint">
                {text}
              </del>
            )
          }
          if (type === 'insert') {
            return (
              <ins key={i} className="bg-success-tint underline">
                {text}
              </ins>
            )
          }
          return <span key={i}>{text}</span>
          // biome-ignore-end lint/suspicious/noArrayIndexKey: as above.
        })}
      </section>
    </div>
  )
}

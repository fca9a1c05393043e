import '#core/richText/writingIssues.css'
import type { CheckIssue } from '#lib/writing/issues.ts'

interface MarkedTextProps {
  text: string
  issues: readonly CheckIssue[]
  selectedIssueId: string | undefined
  onSelectIssue: (id: string) => void
}

/** A text with its issues marked where they stand. */
export function MarkedText({ text, issues, selectedIssueId, onSelectIssue }: MarkedTextProps) {
  return issues.map((issue, i) => {
    const { id, type, startIndex, endIndex } = issue
    return [
      text.slice(issues[i - 1]?.endIndex ?? 0, startIndex),
      // biome-ignore lint/a11y/useKeyWithClickEvents: the list beside the text has buttons for all.
      // biome-ignore lint/a11y/noStaticElementInteractions: as above.
      <span
        key={id}
        aria-current={id === selectedIssueId || undefined}
        onClick={() => onSelectIssue(id)}
        className={`proselo-issue proselo-issue-${type} cursor-pointer`}
      >
        {text.slice(startIndex, endIndex)}
      </span>,
      i === issues.length - 1 && text.slice(endIndex),
    ]
  })
}

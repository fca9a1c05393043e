import { Paperclip, X } from 'lucide-react'
import { IconButton } from '#core/ui/IconButton.tsx'
import { formatFileSize } from '#lib/fileSize.ts'
import { type LoanPaper, openPaper, papersOf } from './loanPapers.ts'
import type { LoanApplication } from './loans.ts'

interface LoanPapersProps {
  loan: LoanApplication
  onRemove?: (paper: LoanPaper) => void
}

/** The company's papers that came with an application. */
export function LoanPapers({ loan, onRemove }: LoanPapersProps) {
  const papers = papersOf(loan)
  if (papers.length === 0) return null
  return (
    <ul aria-label="Papers" className="divide-y rounded-lg border">
      {papers.map((paper) => (
        <li key={paper.id} className="flex h-10 items-center gap-2 pr-1 pl-3">
          <Paperclip aria-hidden className="size-3.5 shrink-0 text-muted-foreground" />
          <button
            type="button"
            title={paper.name}
            onClick={() => void openPaper(loan, paper)}
            className="min-w-0 truncate hover:underline"
          >
            {paper.name}
          </button>
          <span className="mr-auto shrink-0 text-muted-foreground text-xs">
            {formatFileSize(paper.size)}
          </span>
          {onRemove && (
            <IconButton
              icon={X}
              size="icon-sm"
              label={`Remove ${paper.name}`}
              onClick={() => onRemove(paper)}
            />
          )}
        </li>
      ))}
    </ul>
  )
}

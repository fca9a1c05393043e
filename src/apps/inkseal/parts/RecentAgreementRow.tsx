import { ChevronRight, FileText } from 'lucide-react'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { writeShortDate } from '#core/ui/notation.ts'
import type { SigningDocument } from '../records/documents.ts'
import { documentStatusLook } from '../records/looks.ts'

interface RecentAgreementRowProps {
  document: Pick<SigningDocument, 'title' | 'status' | 'updated_at'>
  onOpen: () => void
}

/** An agreement in a short list of what was changed. */
export function RecentAgreementRow({ document, onOpen }: RecentAgreementRowProps) {
  const { label, tone } = documentStatusLook(document.status)
  const day = writeShortDate(document.updated_at)
  return (
    <button
      type="button"
      onClick={onOpen}
      className="flex min-h-12 w-full items-center gap-3 px-4 py-1.5 text-left hover:bg-muted"
    >
      <FileText aria-hidden className="size-4 shrink-0 text-muted-foreground" />
      <span className="min-w-0 flex-1">
        <span className="block truncate font-medium">{document.title}</span>
        <span className="text-muted-foreground text-xs">Updated {day}</span>
      </span>
      <StatusBadge tone={tone} className="text-xs">
        {label}
      </StatusBadge>
      <ChevronRight aria-hidden className="size-4 shrink-0 text-muted-foreground" />
    </button>
  )
}

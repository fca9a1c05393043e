/*
 * Lays out a proposal from top to bottom: who it is from and for, the price, the planned day, next
 * steps and documents. It fetches nothing and holds no state; a click on a document only hands its
 * id to onOpen. Whatever is absent leaves no gap or empty heading. The answer fields aren't drawn
 * here but read by the page around it.
 */
import { FileText } from 'lucide-react'
import { writeDay, writeMoney } from '#core/ui/notation.ts'
import { formatFileSize } from '#lib/fileSize.ts'

/**
 * Only the title is required; every other part may be missing.
 */
export interface Proposal {
  title: string
  description?: string
  /** Whose name it goes out in. */
  sender?: string
  companyName?: string
  /** A picture that came along, and a colour such as "#14b8a6". */
  logoUrl?: string
  accentColor?: string
  /**
   * Zero is a price and is shown; only a missing value hides the line.
   */
  value?: number
  currency?: string
  /**
   * May carry a time. Only the first ten characters are used, so "2025-03-31T12:00:00Z" is shown
   * as the day 2025-03-31.
   */
  closeDate?: string
  nextSteps?: { title: string; dueDate: string }[]
  documents?: { id: string; name: string; size: number }[]
  /**
   * Counts only as long as there is no answer; after that the page shows the answer instead of the
   * form.
   */
  asksForAnswer?: boolean
  takesComment?: boolean
  /**
   * The page writes "Accepted" for 'approved' and "Declined" for the other.
   */
  answer?: 'approved' | 'rejected'
  answeredBy?: string
}

interface ProposalViewProps {
  proposal: Proposal
  /** Without it, as in a preview, files can't be opened. */
  onOpen?: (documentId: string) => void
}

/** A proposal as its customer sees it, and as its sender sees it before. */
export function ProposalView({ proposal, onOpen }: ProposalViewProps) {
  // The currency falls back to US dollars only when it is missing.
  const { title, description, sender, companyName, value, currency = 'USD', closeDate } = proposal
  // Empty lists in place of missing ones let the sections below test the length alone.
  const { nextSteps = [], documents = [], logoUrl, accentColor } = proposal
  // Names stand in bdi and the title has dir="auto", so that a name written from right to left
  // doesn't reorder the words around it.
  return (
    <div className="flex flex-col gap-6">
      <header className="flex flex-col gap-2">
        {logoUrl && (
          <img
            src={logoUrl}
            alt={sender ?? ''}
            className="mb-2 max-h-16 max-w-60 self-start object-contain"
          />
        )}
        {accentColor && (
          <span
            aria-hidden
            className="mb-2 block h-1 w-16 rounded-full"
            style={{ background: accentColor }}
          />
        )}
        {companyName && (
          <p className="text-muted-foreground">
            For <bdi>{companyName}</bdi>
          </p>
        )}
        <h1 dir="auto" className="text-balance font-semibold text-3xl tracking-tight">
          {title}
        </h1>
        {sender && (
          <p className="text-muted-foreground">
            From <bdi>{sender}</bdi>
          </p>
        )}
      </header>
      {description && <p className="whitespace-pre-wrap text-pretty">{description}</p>}
      {value !== undefined && (
        <p className="font-semibold text-3xl tabular-nums">{writeMoney(value, currency)}</p>
      )}
      {closeDate && <p>Planned for {writeDay(closeDate.slice(0, 10))}</p>}
      {nextSteps.length > 0 && (
        <section>
          <h2 className="mb-1 font-medium">Next steps</h2>
          <ul className="flex flex-col gap-1">
            {nextSteps.map((step) => (
              <li key={step.title + step.dueDate} className="flex justify-between gap-4">
                <span>{step.title}</span>
                <span className="text-muted-foreground">{writeDay(step.dueDate)}</span>
              </li>
            ))}
          </ul>
        </section>
      )}
      {documents.length > 0 && (
        <section>
          <h2 className="mb-1 font-medium">Documents</h2>
          <ul className="flex flex-col gap-1">
            {documents.map(({ id, name, size }) => (
              <li key={id}>
                <button
                  type="button"
                  disabled={!onOpen}
                  onClick={() => onOpen?.(id)}
                  className="flex min-h-11 w-full items-center gap-3 rounded-lg border px-3 text-left hover:bg-accent"
                >
                  <FileText aria-hidden className="size-4 text-muted-foreground" />
                  <span className="min-w-0 flex-1 truncate">{name}</span>
                  <span className="text-muted-foreground text-sm">{formatFileSize(size)}</span>
                </button>
              </li>
            ))}
          </ul>
        </section>
      )}
    </div>
  )
}

import { ArrowUpRight } from 'lucide-react'
import { readWebsite } from '#lib/lending/validateLoan.ts'

interface LoanDetailRowProps {
  label: string
  value: string | number | null | undefined
  isMultiline?: boolean
  isLink?: boolean
}

/** One fact of an application. What an applicant calls a link opens only where it leads to the web. */
export function LoanDetailRow({ label, value, isMultiline, isLink }: LoanDetailRowProps) {
  const text = String(value ?? '').trim() || '—'
  const link = isLink ? readWebsite(text) : undefined
  const shown = link ? (
    <a
      href={link}
      target="_blank"
      rel="noopener noreferrer"
      className="inline-flex max-w-full items-center gap-1 text-primary hover:underline"
    >
      <span className="truncate">{text}</span>
      <ArrowUpRight aria-hidden className="size-3.5 shrink-0" />
    </a>
  ) : (
    text
  )
  if (isMultiline) {
    return (
      <div className="py-2">
        <dt className="text-2xs text-muted-foreground uppercase tracking-wide">{label}</dt>
        <dd className="mt-1 whitespace-pre-line break-words">{shown}</dd>
      </div>
    )
  }
  return (
    <div className="flex h-9 items-center justify-between gap-6">
      <dt className="shrink-0 text-muted-foreground">{label}</dt>
      <dd title={text} className="min-w-0 truncate text-right">
        {shown}
      </dd>
    </div>
  )
}

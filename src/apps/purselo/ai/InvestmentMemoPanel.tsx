import { Check, Copy, FileText, X } from 'lucide-react'
import { useState } from 'react'
import { AnswerText } from '#core/ai/AnswerText.tsx'
import { copyText } from '#core/ui/copyText.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Spinner } from '#core/ui/Spinner.tsx'

interface InvestmentMemoPanelProps {
  memo: string | null | undefined
  isLoading: boolean
  onClose: () => void
  companyName: string
}

/** A drafted memo, to read and to copy from. */
export function InvestmentMemoPanel({
  memo,
  isLoading,
  onClose,
  companyName,
}: InvestmentMemoPanelProps) {
  const [isCopied, setCopied] = useState(false)
  if (isLoading) {
    return (
      <div className="flex flex-col items-center gap-1 rounded-lg border border-dashed px-4 py-6 text-center">
        <Spinner />
        <p>Drafting investment memo for {companyName}...</p>
        <p className="text-muted-foreground text-xs">This may take 10-15 seconds</p>
      </div>
    )
  }
  if (!memo) return null
  const copy = async () => {
    if (!(await copyText(memo))) return
    setCopied(true)
    setTimeout(() => setCopied(false), 2000)
  }
  return (
    <section className="rounded-lg border bg-background">
      <header className="flex items-center gap-1.5 border-b py-1.5 pr-1.5 pl-3">
        <FileText aria-hidden className="size-4 shrink-0 text-muted-foreground" />
        <h3 className="min-w-0 flex-1 truncate font-medium">Investment Memo: {companyName}</h3>
        <IconButton
          icon={isCopied ? Check : Copy}
          label={isCopied ? 'Copied' : 'Copy'}
          className={isCopied ? 'text-success' : undefined}
          onClick={copy}
        />
        <IconButton icon={X} label="Close memo" onClick={onClose} />
      </header>
      <div className="max-h-[500px] overflow-y-auto px-3 py-2">
        <AnswerText text={memo} />
      </div>
    </section>
  )
}

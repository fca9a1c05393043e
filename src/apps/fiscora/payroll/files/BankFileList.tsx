import { FileDown } from 'lucide-react'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import type { WholePayRun } from '../runs/payRuns.ts'
import { downloadBankFile } from './exportPayrollBankFile.ts'

type File = WholePayRun['files'][number]

interface BankFileListProps {
  files: readonly File[]
  currency: string
  /** Whether the pay run has changed since. */
  isOutdated: (file: File) => boolean
}

export function BankFileList({ files, currency, isOutdated }: BankFileListProps) {
  const { money, moment } = useFinanceFormats()
  return (
    <section className="shrink-0">
      <h3 className="mb-1 font-medium text-muted-foreground text-xs">Bank files</h3>
      <ul className="max-h-28 divide-y overflow-auto rounded-lg border bg-card">
        {files.map((file) => (
          <li key={file.id} className="flex h-9 items-center gap-4 px-3">
            <span className="min-w-0 flex-1 truncate">{file.file_name}</span>
            {isOutdated(file) && (
              <StatusBadge tone="warning">Made before the last change</StatusBadge>
            )}
            <span className="text-muted-foreground">{moment(file.generated_at)}</span>
            <span className="tabular-nums">{money(file.total_amount, currency)}</span>
            <IconButton
              icon={FileDown}
              label={`Download ${file.file_name}`}
              size="icon-sm"
              onClick={() => downloadBankFile(file.id)}
            />
          </li>
        ))}
      </ul>
    </section>
  )
}

import { FileSpreadsheet, FileText, Printer, Table2 } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { financeToast } from '../../kit/financeToast.ts'

interface ExportButtonProps {
  onExport: () => Promise<unknown>
  disabled?: boolean
}

interface FileButtonProps extends ExportButtonProps {
  icon: ReactNode
  label: string
}

/** Runs one export at a time, and says when it failed. */
function FileButton({ onExport, disabled = false, icon, label }: FileButtonProps) {
  const [isExporting, run] = useBusy()
  const start = () =>
    run(async () => {
      try {
        await onExport()
      } catch (error) {
        financeToast.error(error, `${label} export failed`)
      }
    })
  return (
    <Button variant="outline" size="sm" disabled={disabled || isExporting} onClick={start}>
      {icon}
      {isExporting ? 'Exporting…' : label}
    </Button>
  )
}

export const ExcelExportButton = (props: ExportButtonProps) => (
  <FileButton {...props} label="Excel" icon={<FileSpreadsheet aria-hidden />} />
)

export const PdfExportButton = (props: ExportButtonProps) => (
  <FileButton {...props} label="PDF" icon={<FileText aria-hidden />} />
)

export const CsvExportButton = ({ onClick }: { onClick: () => unknown }) => (
  <Button variant="outline" size="sm" onClick={() => void onClick()}>
    <Table2 aria-hidden />
    CSV
  </Button>
)

export const PrintButton = ({
  onClick,
  disabled,
}: {
  onClick: () => unknown
  disabled: boolean
}) => (
  <IconButton
    icon={Printer}
    label="Print"
    variant="outline"
    size="icon-sm"
    disabled={disabled}
    onClick={onClick}
  />
)

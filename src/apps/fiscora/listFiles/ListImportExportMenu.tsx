import { ArrowDownUp, FileSpreadsheet, Table2, Upload } from 'lucide-react'
import { useRef } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { DropdownMenu, MenuItem, MenuSeparator } from '#core/ui/Menu.tsx'

interface ListImportExportMenuProps {
  onExportCSV: () => unknown
  onExportExcel: () => unknown
  /** Where the caller may add to the list. */
  onImport?: (file: File) => unknown
  disabled?: boolean
}

/** Takes a list out as a file, or reads one in. */
export function ListImportExportMenu({
  onExportCSV,
  onExportExcel,
  onImport,
  disabled,
}: ListImportExportMenuProps) {
  const input = useRef<HTMLInputElement>(null)
  return (
    <>
      <DropdownMenu
        align="end"
        trigger={
          <Button variant="outline" size="sm" disabled={disabled}>
            <ArrowDownUp aria-hidden />
            Import / Export
          </Button>
        }
      >
        <MenuItem icon={Table2} onClick={onExportCSV}>
          Export as CSV
        </MenuItem>
        <MenuItem icon={FileSpreadsheet} onClick={onExportExcel}>
          Export as Excel
        </MenuItem>
        {onImport && (
          <>
            <MenuSeparator />
            <MenuItem icon={Upload} onClick={() => input.current?.click()}>
              Import from File
            </MenuItem>
          </>
        )}
      </DropdownMenu>
      <input
        ref={input}
        type="file"
        hidden
        aria-label="Import Fiscora file"
        accept=".csv,.xlsx,.xls"
        onChange={(event) => {
          const file = event.target.files?.[0]
          // The same file may be chosen again.
          event.target.value = ''
          if (file) onImport?.(file)
        }}
      />
    </>
  )
}

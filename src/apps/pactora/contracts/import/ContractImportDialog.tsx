import { useState } from 'react'
import type { Json } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import { TableImportDialog } from '#core/tables/TableImportDialog.tsx'
import { Progress } from '#core/ui/Progress.tsx'
import {
  type ContractImportRecord,
  contractImportFields,
  importedContract,
} from '#lib/contracts/importContracts.ts'
import { plural } from '#lib/text.ts'
import { useContractFigures } from '../../records/figures.ts'

const atOnce = 100

interface ContractImportDialogProps {
  workspaceId: string
  onClose: () => void
}

/** Brings in contracts from a spreadsheet, a hundred at a time and none twice. Nobody is told of them, and no rule acts. */
export function ContractImportDialog({ workspaceId, onClose }: ContractImportDialogProps) {
  const { data: figures } = useContractFigures()
  const [done, setDone] = useState<number>()

  const importContracts = (records: readonly ContractImportRecord[]) =>
    write({
      run: async () => {
        const rows = records.map((record) => importedContract(record, figures?.currency ?? 'USD'))
        let imported = 0
        try {
          for (let from = 0; from < rows.length; from += atOnce) {
            setDone(from / rows.length)
            const part = rows.slice(from, from + atOnce)
            imported += await callDatabase('pactora_import', {
              p_workspace_id: workspaceId,
              p_rows: part as unknown as Json,
            })
          }
        } catch (cause) {
          if (imported === 0) throw cause
          const reason = cause instanceof Error ? cause.message : String(cause)
          throw new Error(
            `${imported} are imported, others are not: ${reason} Choose the same file again to go on.`,
          )
        } finally {
          setDone(undefined)
        }
        return imported
      },
      changes: ['pactora_contracts', 'pactora_parties'],
      success: (count) => {
        const known = records.length - count
        return `Imported ${plural(count, 'contract')}${known > 0 ? `; ${known} were here already` : ''}`
      },
      failure: 'Import failed',
    })

  return (
    <TableImportDialog
      title="Import contracts"
      noun="contract"
      fields={contractImportFields}
      plan={() =>
        done !== undefined && (
          <Progress label="Importing" value={Math.round(done * 100)} className="w-full" />
        )
      }
      onImport={importContracts}
      onClose={onClose}
    />
  )
}

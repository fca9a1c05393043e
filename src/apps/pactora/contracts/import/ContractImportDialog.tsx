/*
 * Takes the records that TableImportDialog has read from a file and sends them to the database in
 * pieces, one after the other. The answers are added up: how many contracts were new, and which
 * known ones differ from the file. The count becomes the success message, the differing titles a
 * warning of their own, and the piece being sent drives the progress bar.
 */
import { useState } from 'react'
import type { Json } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import { TableImportDialog } from '#core/tables/TableImportDialog.tsx'
import { Progress } from '#core/ui/Progress.tsx'
import { toast } from '#core/ui/toast.tsx'
import {
  type ContractImportRecord,
  contractImportFields,
  importedContract,
} from '#lib/contracts/importContracts.ts'
import { readList, readNumber, readObject } from '#lib/read.ts'
import { plural } from '#lib/text.ts'
import { useContractFigures } from '../../records/figures.ts'

const atOnce = 100

interface ContractImportDialogProps {
  workspaceId: string
  onClose: () => void
}

/** Whoever corrects the list and brings it in once more would take the corrections for done. */
function tellOfDiffering(titles: readonly string[]): void {
  if (titles.length === 0) return
  // Ten titles are named and the rest is counted: 12 titles give ten names "and 2 more", while ten
  // or fewer give no addition.
  const rest = titles.length - 10
  toast.warning(
    titles.length === 1
      ? 'One contract says something else in the file, and stays as it is here'
      : `${titles.length} contracts say something else in the file, and stay as they are here`,
    {
      description: `Correct by hand what is wrong: ${titles.slice(0, 10).join(', ')}${rest > 0 ? ` and ${rest} more` : ''}.`,
      duration: 30_000,
    },
  )
}

/** Brings in contracts from a spreadsheet, a hundred at a time and none twice. Nobody is told of them, and no rule acts. */
export function ContractImportDialog({ workspaceId, onClose }: ContractImportDialogProps) {
  // Needed for the currency of the workspace, and undefined until it has been read.
  const { data: figures } = useContractFigures()
  // The share that has been sent, from 0 up to 1; undefined means that no import is running and no
  // bar is shown.
  const [done, setDone] = useState<number>()

  const importContracts = (records: readonly ContractImportRecord[]) =>
    write({
      run: async () => {
        // Stops before anything is sent, so no contract is stored without a known currency to go
        // by.
        if (!figures) throw new Error('Your currency isn’t known yet. Try again in a moment.')
        const rows = records.map((record) => importedContract(record, figures.currency))
        let imported = 0
        const differing: string[] = []
        try {
          // 250 rows go in three pieces, from 0, 100 and 200, and the bar stands at 0, 40 and 80
          // percent. Each piece is awaited before the next, so an error leaves the later ones
          // unsent.
          for (let from = 0; from < rows.length; from += atOnce) {
            setDone(from / rows.length)
            const part = rows.slice(from, from + atOnce)
            const answer = readObject(
              await callDatabase('pactora_import', {
                p_workspace_id: workspaceId,
                p_rows: part as unknown as Json,
              }),
            )
            // Only rows that were really added count; those already known are missing from this
            // number.
            imported += readNumber(answer.added, 0)
            differing.push(...readList(answer.differing).map(String))
          }
        } catch (cause) {
          // If nothing was added, the error goes on as it is. Otherwise the message must say that
          // a part is already stored: with 100 added before the second piece fails, it names these
          // 100 and the reason. Choosing the same file again does no harm, since known contracts
          // aren't added twice.
          if (imported === 0) throw cause
          const reason = cause instanceof Error ? cause.message : String(cause)
          throw new Error(
            `${imported} are imported, others are not: ${reason} Choose the same file again to go on.`,
          )
        } finally {
          // Runs after success and failure alike, so the bar never stays behind.
          setDone(undefined)
        }
        // Reached only if every piece went through; after an error the differing titles aren't
        // told.
        tellOfDiffering(differing)
        return imported
      },
      changes: ['pactora_contracts', 'pactora_parties'],
      // Whatever was sent but not added was known before: 250 records with 240 added give "10 were
      // here already".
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

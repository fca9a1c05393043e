import { useState } from 'react'
import { tableFileKinds } from '#core/tables/openTableFile.ts'
import { Button } from '#core/ui/Button.tsx'
import { Collapsible } from '#core/ui/Collapsible.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FileDrop } from '#core/ui/FileDrop.tsx'
import { Progress } from '#core/ui/Progress.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import {
  type MigrationKind,
  migrationKindKeys,
  migrationKinds,
} from '#lib/ledger/migration/kinds.ts'
import { findMigrationSource } from '#lib/ledger/migration/sources.ts'
import { plural } from '#lib/text.ts'
import { financeToast } from '../kit/financeToast.ts'
import { FileReport } from './FileReport.tsx'
import type { MigrationFiles } from './useMigrationFiles.ts'

interface UploadStepProps {
  sourceId: string
  files: MigrationFiles
  onBack: () => void
  onContinue: () => void
}

const dataTypes = [
  { value: 'auto' as const, label: 'Found out by itself' },
  ...migrationKindKeys.map((kind) => ({ value: kind, label: migrationKinds[kind] })),
]

export function UploadStep({ sourceId, files, onBack, onContinue }: UploadStepProps) {
  const [dataType, setDataType] = useState<MigrationKind | 'auto'>('auto')
  const [isBusy, run] = useBusy()
  const source = findMigrationSource(sourceId)
  const rows = files.parsed.flatMap(({ units }) => units).some(({ rowCount }) => rowCount > 0)

  const upload = (chosen: File[]) =>
    run(async () => {
      try {
        const count = await files.add(chosen, dataType === 'auto' ? undefined : dataType)
        if (count > 0) financeToast.success(`Parsed ${plural(count, 'row')}`)
        else {
          financeToast.error('Nothing recognized in that file', {
            description: 'Try choosing the data type manually, or check the export guide below.',
          })
        }
      } catch (cause) {
        financeToast.error('Could not read file', {
          description: cause instanceof Error ? cause.message : undefined,
        })
      }
    })

  return (
    <section className="flex flex-col gap-4">
      <Field layout="row" label="The files hold" help="Only needed where a file isn’t recognized.">
        <Select
          className="w-72"
          options={dataTypes}
          value={dataType}
          onValueChange={(kind) => setDataType(kind)}
        />
      </Field>
      {isBusy ? (
        <div className="rounded-lg border px-5 py-8">
          <Progress label="Reading the files" value={null} valueText="" />
        </div>
      ) : (
        <FileDrop
          multiple
          accept={tableFileKinds}
          hint="CSV, XLSX or XLS: accounts, customers, items, invoices, bills, journal, trial balance"
          onFiles={upload}
        />
      )}
      {files.files.map((file, index) => (
        <FileReport
          key={file.id}
          file={file}
          parsed={files.parsed[index]!}
          onChange={(changed) => files.change(file.id, changed)}
          onRemove={() => files.remove(file.id)}
        />
      ))}
      <Collapsible title={`How to export: ${source.label}`} defaultOpen={files.files.length === 0}>
        <ol className="flex list-decimal flex-col gap-1 pl-4 text-muted-foreground">
          {source.guide.map((line) => (
            <li key={line}>{line}</li>
          ))}
        </ol>
      </Collapsible>
      <div className="flex gap-2">
        <Button disabled={!rows || isBusy} onClick={onContinue}>
          Review
        </Button>
        <Button variant="ghost" onClick={onBack}>
          Back
        </Button>
      </div>
    </section>
  )
}

import { DatabaseBackup, FileDown, FileSpreadsheet } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { FileDrop } from '#core/ui/FileDrop.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { toast } from '#core/ui/toast.tsx'
import { plural } from '#lib/text.ts'
import { useEquity } from '../../frame/EquityProvider.tsx'
import { joinQueries } from '../../parts/joinQueries.ts'
import { useGrants } from '../../records/grants.ts'
import { useRounds } from '../../records/rounds.ts'
import { useSafes } from '../../records/safes.ts'
import { useShareClasses } from '../../records/shareClasses.ts'
import { useShareholders } from '../../records/shareholders.ts'
import { downloadFullExport, type FullExport, parseFullExport } from './fullExport.ts'
import { RestoreDialog } from './RestoreDialog.tsx'
import { ShareholderImportDialog } from './ShareholderImportDialog.tsx'
import { exportShareholdersCsv, exportShareholdersXlsx } from './shareholderExports.ts'

/** Moves the cap table in and out as files. */
export default function ImportExport() {
  const { company, companyId, canEdit, restriction } = useEquity()
  const records = joinQueries([
    useShareholders(companyId).query,
    useShareClasses(companyId).query,
    useRounds(companyId).query,
    useGrants(companyId).query,
    useSafes(companyId).query,
  ])
  const [withArchived, setWithArchived] = useState(false)
  const [importing, setImporting] = useState(false)
  const [backup, setBackup] = useState<FullExport>()
  const [refused, setRefused] = useState<string>()

  const openBackup = async (file: File) => {
    const parsed = parseFullExport(await file.text())
    setRefused(parsed.ok ? undefined : parsed.error)
    if (parsed.ok) setBackup(parsed.payload)
  }
  /** Says why a file didn't come, since nothing else would. */
  const orSayWhy = (work: () => Promise<void>) => async () => {
    await work().catch((error: Error) => toast.error(error.message || 'The file was not written.'))
  }

  return (
    <QueryView query={records}>
      {([shareholders, shareClasses, ...others]) => {
        const active = shareholders.filter(({ archived_at: archived }) => !archived)
        const archived = shareholders.length - active.length
        return (
          <div className="flex max-w-3xl flex-col gap-8">
            <Section title="Shareholders">
              <Row
                icon={<FileDown aria-hidden />}
                title="Export"
                text={`${plural(withArchived ? shareholders.length : active.length, 'row')} with class, investment and ownership`}
              >
                {archived > 0 && (
                  <Checkbox
                    label="With archived ones (XLSX)"
                    checked={withArchived}
                    onCheckedChange={setWithArchived}
                  />
                )}
                <Button
                  variant="outline"
                  size="sm"
                  onClick={() => exportShareholdersCsv(active, shareClasses)}
                >
                  CSV
                </Button>
                <Button
                  variant="outline"
                  size="sm"
                  onClick={orSayWhy(() =>
                    exportShareholdersXlsx(company, shareholders, shareClasses, withArchived),
                  )}
                >
                  XLSX
                </Button>
              </Row>
              {canEdit && (
                <Row
                  icon={<FileSpreadsheet aria-hidden />}
                  title="Import"
                  text="Adds the holders of a CSV or Excel file and leaves those you have. To update them too, or to read papers, import under Stakeholders."
                >
                  <Button variant="outline" size="sm" onClick={() => setImporting(true)}>
                    Choose a file
                  </Button>
                </Row>
              )}
            </Section>
            {!restriction && canEdit && (
              <Section title="Full backup">
                <Row
                  icon={<DatabaseBackup aria-hidden />}
                  title="Download"
                  text="All records of the company in one file, but none of the documents’ files. It holds personal data: keep it safe."
                >
                  <Button
                    variant="outline"
                    size="sm"
                    onClick={orSayWhy(() => downloadFullExport(company))}
                  >
                    JSON
                  </Button>
                </Row>
                {refused && (
                  <Notice tone="destructive" title="This is no backup that can be restored">
                    {refused}
                  </Notice>
                )}
                <FileDrop
                  accept=".json,application/json"
                  title="Drop a backup here to restore it, or choose one"
                  hint="You see what it holds before anything is stored"
                  onFiles={([file]) => file && void openBackup(file)}
                />
              </Section>
            )}
            {importing && (
              <ShareholderImportDialog
                shareholders={shareholders}
                shareClasses={shareClasses}
                onClose={() => setImporting(false)}
              />
            )}
            {backup && (
              <RestoreDialog
                backup={backup}
                recordCount={[shareholders, shareClasses, ...others].flat().length}
                onClose={() => setBackup(undefined)}
              />
            )}
          </div>
        )
      }}
    </QueryView>
  )
}

interface RowProps {
  icon: ReactNode
  title: string
  text: string
  children: ReactNode
}

function Row({ icon, title, text, children }: RowProps) {
  return (
    <div className="flex items-center gap-3 rounded-lg border bg-card px-4 py-3 [&>svg]:size-5 [&>svg]:shrink-0 [&>svg]:text-muted-foreground">
      {icon}
      <div className="min-w-0 flex-1">
        <h3 className="font-medium">{title}</h3>
        <p className="text-muted-foreground">{text}</p>
      </div>
      {children}
    </div>
  )
}

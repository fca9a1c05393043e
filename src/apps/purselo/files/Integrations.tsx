/*
 * Shows one card for each kind of record, with its count from the deal flow state, and leads from
 * there into import and export. The import button stores the card's kind, which mounts
 * ImportDialog until its onClose clears that kind again. Export needs no dialog: it hands the
 * loaded deals and stages straight to exportDealsCsv.
 */
import { Building2, Download, Handshake, type LucideIcon, Upload, Users } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { useDealFlowState } from '../records/dealFlow.ts'
import { exportDealsCsv } from './exportDealsCsv.ts'
import { ImportDialog } from './ImportDialog.tsx'
import type { ImportKind } from './importFields.ts'

/**
 * The kind does double duty: it picks the dialog's fields and also indexes the deal flow state for
 * the count, so each kind has to be the name of a list there. It is written into the button too,
 * as in "Import people".
 */
const kinds: { kind: ImportKind; label: string; icon: LucideIcon; hint: string }[] = [
  {
    kind: 'deals',
    label: 'Deals',
    icon: Handshake,
    hint: 'With title, company, round, check size and valuation. Companies that aren’t here yet are added.',
  },
  {
    kind: 'companies',
    label: 'Companies',
    icon: Building2,
    hint: 'With name, website, sector, stage and location.',
  },
  { kind: 'people', label: 'People', icon: Users, hint: 'With name, address, title and company.' },
]

/** Spreadsheets in and out. */
export default function Integrations() {
  const state = useDealFlowState()
  // Stages go along to the export because a deal holds only its stageId, not the name. Without
  // canEdit just the import button goes; the export stays, disabled while there are no deals.
  const { deals, stages, canEdit } = state
  // Undefined means that no dialog is open. One value for all cards keeps it to one import at a
  // time.
  const [imported, setImported] = useState<ImportKind>()
  return (
    <>
      <p className="text-muted-foreground">
        Bring in the spreadsheet that the fund has kept so far, as CSV or Excel, and take your deals
        out again at any time. Amounts are in dollars unless the file names another currency.
      </p>
      <div className="grid @2xl/view:grid-cols-2 @5xl/view:grid-cols-3 gap-4">
        {kinds.map(({ kind, label, icon: Icon, hint }) => (
          <Card key={kind} className="flex flex-col items-start gap-2">
            <h2 className="flex items-center gap-2 font-medium">
              <Icon aria-hidden className="size-4 text-muted-foreground" /> {label}
              <span className="font-normal text-muted-foreground tabular-nums">
                {writeFigure(state[kind].length)}
              </span>
            </h2>
            <p className="flex-1 text-muted-foreground">{hint}</p>
            <div className="flex flex-wrap gap-2">
              {canEdit && (
                <Button size="sm" variant="outline" onClick={() => setImported(kind)}>
                  <Upload aria-hidden /> Import {kind}
                </Button>
              )}
              {kind === 'deals' && (
                <Button
                  size="sm"
                  variant="outline"
                  disabled={deals.length === 0}
                  onClick={() => exportDealsCsv(deals, stages)}
                >
                  <Download aria-hidden /> Export deals
                </Button>
              )}
            </div>
          </Card>
        ))}
      </div>
      {imported && <ImportDialog kind={imported} onClose={() => setImported(undefined)} />}
    </>
  )
}

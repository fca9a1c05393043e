import {
  ChevronDown,
  Download,
  FileSpreadsheet,
  FileText,
  Image,
  ShieldCheck,
  Table,
} from 'lucide-react'
import { type RefObject, useState } from 'react'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { Button } from '#core/ui/Button.tsx'
import { CommandItem } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { DropdownMenu, MenuGroup } from '#core/ui/Menu.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { plural } from '#lib/text.ts'
import { useEquity } from '../../frame/EquityProvider.tsx'
import type { ShareClass } from '../../records/shareClasses.ts'
import { exportWaterfallPng, exportWaterfallXlsx, exportWith } from './exports/currentWaterfall.ts'
import type { useUserClassOverrides } from './useUserClassOverrides.ts'
import type { Waterfall } from './useWaterfall.ts'
import { useWaterfallPrefsAudit } from './useWaterfallPrefsAudit.ts'
import type { WaterfallPrefs } from './waterfallPrefs.ts'

interface ExportMenuProps {
  /** False while an input is wrong: nobody should hand over what follows from it. */
  available: boolean
  /** Puts the payouts on the screen while they are drawn, whatever stands there. */
  withPayouts: (draw: () => Promise<void>) => Promise<void>
  /** What the picture shows. */
  picture: RefObject<HTMLElement | null>
  waterfall: Waterfall
  prefs: WaterfallPrefs
  shareClasses: ShareClass[]
  overrides: ReturnType<typeof useUserClassOverrides>
}

/** The analysis as files. What writes them is loaded when the first one is asked for. */
export function ExportMenu({
  available,
  withPayouts,
  picture,
  waterfall,
  prefs,
  shareClasses,
  overrides,
}: ExportMenuProps) {
  const { company, format, settings } = useEquity()
  const { user } = useAuth()
  const { currentWorkspace } = useWorkspace()
  const { entries: history } = useWaterfallPrefsAudit()
  const { classes, holders, expenses, breakpoints, digits, payAt, result, symbol } = waterfall
  // The menu closes on a choice; the button shows that the file is being written.
  const [busy, setBusy] = useState(false)
  const companyName = company.name
  const input = { companyName, classes, holders, expenses, breakpoints, digits, payAt }
  const found = `Exported ${breakpoints.length} breakpoints`
  const { overriddenIds, entries } = overrides
  const mine = overriddenIds.size

  const command = (id: string, label: string, icon: Command['icon'], run: Command['run']) => ({
    id: `waterfall.${id}`,
    label,
    icon,
    group: 'Waterfall',
    available,
    run: async () => {
      setBusy(true)
      try {
        await run()
      } finally {
        setBusy(false)
      }
    },
  })
  const current = [
    command('xlsx', 'This sale as XLSX', FileSpreadsheet, () =>
      exportWaterfallXlsx(result, companyName, format.formatCurrency),
    ),
    command('png', 'This sale as a picture', Image, () =>
      withPayouts(() =>
        exportWaterfallPng(picture.current, companyName, result.exitValue, format.formatCurrency),
      ),
    ),
    command('audit', 'Audit pack as PDF', ShieldCheck, () =>
      exportWith(
        async () => {
          const { exportWaterfallAuditPackPdf } = await import('./exports/auditPack.ts')
          await exportWaterfallAuditPackPdf({
            companyName,
            userLabel: user?.email ?? user?.id ?? '—',
            workspaceName: currentWorkspace?.name ?? '—',
            prefs,
            overrides: entries,
            shareClasses,
            history,
            result,
            currencySymbol: symbol,
            locale: settings.locale,
          })
        },
        { success: 'Audit pack PDF downloaded', failure: 'Failed to export audit pack' },
      ),
    ),
  ]
  const everyBreakpoint = [
    command('breakpoints.xlsx', 'Breakpoints as XLSX', FileSpreadsheet, () =>
      exportWith(
        async () => {
          const { exportBreakpointsToXLSX } = await import('./exports/breakpointWorkbook.ts')
          await exportBreakpointsToXLSX({
            ...input,
            exitValue: result.exitValue,
            result,
            overriddenIds,
          })
        },
        {
          success: found + (mine > 0 ? ` with your ${plural(mine, 'override')}` : ''),
          failure: 'Failed to export breakpoints',
        },
      ),
    ),
    command('breakpoints.csv', 'Breakpoints by holder as CSV', Table, () =>
      exportWith(
        async () => {
          const { downloadBreakpointCsv } = await import('./exports/breakpointCsv.ts')
          downloadBreakpointCsv(input)
        },
        { success: `${found} (CSV by shareholder)`, failure: 'Failed to export CSV' },
      ),
    ),
    command('breakpoints.pdf', 'Breakpoints by holder as PDF', FileText, () =>
      exportWith(
        async () => {
          const { exportBreakpointsByShareholderPdf } = await import('./exports/breakpointPdf.ts')
          await exportBreakpointsByShareholderPdf({
            ...input,
            currencySymbol: symbol,
            locale: settings.locale,
          })
        },
        { success: `${found} (PDF by shareholder)`, failure: 'Failed to export PDF' },
      ),
    ),
  ]
  useCommands([...current, ...everyBreakpoint])

  return (
    <DropdownMenu
      align="end"
      trigger={
        <Button size="sm" variant="outline" busy={busy} disabled={!available}>
          <Download aria-hidden />
          Export
          <ChevronDown aria-hidden />
        </Button>
      }
    >
      <MenuGroup label="At this price">
        {current.map((each) => (
          <CommandItem key={each.id} command={each} />
        ))}
      </MenuGroup>
      <MenuGroup label="At every breakpoint">
        {everyBreakpoint.map((each) => (
          <CommandItem key={each.id} command={each} />
        ))}
      </MenuGroup>
    </DropdownMenu>
  )
}

import { FileDown } from 'lucide-react'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { Section } from '#core/ui/Page.tsx'
import { toast } from '#core/ui/toast.tsx'
import { currencyDigits, currencySymbolFor } from '#lib/currency.ts'
import { UnpricedClasses } from '../../classes/UnpricedClasses.tsx'
import { useEquity } from '../../frame/EquityProvider.tsx'
import type { Capital } from '../../parts/useCapTable.ts'
import { moneyWords } from '../waterfall/moneyWords.ts'
import { EscrowFields } from './EscrowFields.tsx'
import { ExitPayouts } from './ExitPayouts.tsx'
import { ExitSummary } from './ExitSummary.tsx'
import { totalEscrowPercent, validateEscrowTranches } from './escrow.ts'
import type { ExitScenario } from './scenario.ts'
import type { Baseline, ExitOutcome } from './useOutcomes.ts'

interface ExitTabProps {
  capital: Capital
  exit: ExitScenario
  outcome: ExitOutcome
  baseline: Baseline | undefined
  scenarioName: string | null
  onChange: (exit: ExitScenario) => void
}

/** What a sale pays to everybody, at closing and after the escrow. */
export function ExitTab({
  capital,
  exit,
  outcome,
  baseline,
  scenarioName,
  onChange,
}: ExitTabProps) {
  const { company, settings, format } = useEquity()
  const errors = validateEscrowTranches(exit.escrowSchedule)

  const exportPdf: Command = {
    id: 'scenario.pdf',
    label: 'Export PDF',
    icon: FileDown,
    group: 'Scenarios',
    run: async () => {
      if (!outcome) return toast.error('Set an exit value first')
      if (Object.keys(errors).length > 0) {
        return toast.error('Fix escrow schedule errors before exporting')
      }
      try {
        const { exportAdjustedCapTablePdf } = await import('./exportAdjustedCapTablePdf.ts')
        await exportAdjustedCapTablePdf({
          companyName: company.name,
          scenarioName: scenarioName ?? 'Exit scenario',
          exitValue: outcome.result.exitVal,
          totalEscrowPercent: totalEscrowPercent(exit.escrowSchedule),
          totalEscrowAmount: outcome.escrow.totalEscrowAmount,
          tranches: exit.escrowSchedule,
          lines: outcome.escrow.lines,
          currencySymbol: currencySymbolFor(settings.currency),
          locale: settings.locale,
          digits: currencyDigits(settings.currency),
        })
        toast.success('Adjusted cap table exported')
      } catch (error) {
        toast.error((error instanceof Error && error.message) || 'Failed to export PDF')
      }
    },
  }
  useCommands([exportPdf])

  return (
    <>
      <EscrowFields exit={exit} errors={errors} onChange={onChange} />
      <UnpricedClasses shareClasses={capital.shareClasses} />
      {outcome && <ExitSummary result={outcome.result} />}
      <Section
        title="Payouts"
        description={`On today’s cap table, without the rounds of this scenario. ${moneyWords(capital.safes, format)}`}
        actions={<CommandButton command={exportPdf} />}
      >
        <ExitPayouts outcome={outcome} baseline={baseline} />
      </Section>
    </>
  )
}

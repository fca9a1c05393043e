import { useSuperAdmin } from '#core/workspaces/suiteFlags.ts'
import { useEquity } from '../../EquityProvider.tsx'
import { type ListedPanel, listedPanels } from './panelScreens.ts'

/** The panels that the user can open. Investors and employees have no say in how the company is run. */
export function useSettingsPanels(): readonly ListedPanel[] {
  const { isSuperAdmin } = useSuperAdmin()
  const { restriction } = useEquity()
  const isHolder = restriction === 'investor' || restriction === 'employee'
  return listedPanels.filter(({ group }) =>
    group === 'platform' ? isSuperAdmin : group === 'app' || !isHolder,
  )
}

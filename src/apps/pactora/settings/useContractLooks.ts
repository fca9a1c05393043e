import { useMemo } from 'react'
import { useContractSettings } from './useContractSettings.ts'

/** How all contracts of the workspace look, whoever writes them. */
export function useContractLooks() {
  const { getSetting } = useContractSettings()
  const color = getSetting('general.brandColor')
  const hasLogo = getSetting('general.showLogo') === true
  return useMemo(
    () => ({
      ...(typeof color === 'string' && color && { primary_color: color }),
      ...(!hasLogo && { logo_url: null }),
    }),
    [color, hasLogo],
  )
}

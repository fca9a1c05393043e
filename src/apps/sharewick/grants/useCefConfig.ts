import { useState } from 'react'
import { defaultCef, type GrantBudgetPolicy, normalizeCefConfig } from '#lib/grants/budget.ts'
import { type CreditMatrix, creditMatrices } from '#lib/grants/creditMatrices.ts'
import { defaultCreditMatrix, normalizeCreditMatrices } from '#lib/grants/credits.ts'
import { readObject } from '#lib/read.ts'
import { rememberLast } from '#lib/rememberLast.ts'
import { useEquitySettings } from '../frame/settings/useEquitySettings.ts'

interface CefConfig {
  cef: GrantBudgetPolicy
  /** The company's own credit matrices by scheme id. */
  matrices: Record<string, CreditMatrix>
}

const metaKey = 'contribution_framework'

const readConfig = rememberLast((stored: unknown): CefConfig => {
  const { cef, matrices } = readObject(stored)
  return { cef: normalizeCefConfig(cef), matrices: normalizeCreditMatrices(matrices) }
})

/** How much a company may grant in a year, and what contributions earn. */
export function useCefConfig(companyId: string | null | undefined) {
  const { meta, updateMeta } = useEquitySettings(companyId)
  const [saves, setSaves] = useState(0)
  const config = readConfig(meta[metaKey])

  const save = async (next: CefConfig) => {
    setSaves((count) => count + 1)
    try {
      await updateMeta({ [metaKey]: next })
    } finally {
      setSaves((count) => count - 1)
    }
  }

  return {
    config,
    cef: config.cef,
    matrixForScheme: (schemeId: string): CreditMatrix | undefined =>
      config.matrices[schemeId] ?? defaultCreditMatrix(schemeId),
    saveCef: (cef: GrantBudgetPolicy) => save({ ...config, cef: normalizeCefConfig(cef) }),
    saveMatrix: (schemeId: string, matrix: CreditMatrix) =>
      save({ ...config, matrices: { ...config.matrices, [schemeId]: matrix } }),
    resetMatrix: (schemeId: string) => {
      const { [schemeId]: _, ...matrices } = config.matrices
      return save({ ...config, matrices })
    },
    isSaving: saves > 0,
    isCustomized: (schemeId: string) => schemeId in config.matrices,
    availableSchemeIds: Object.keys(creditMatrices),
    defaultCef,
  }
}

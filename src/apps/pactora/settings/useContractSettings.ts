/*
 * Binds the general settings store to the contract settings of the current workspace and adds who
 * may change them.
 */
import type { Json } from '#core/data/client.ts'
import { workspaceSettings } from '#core/frame/settings/workspaceSettings.ts'
import { contractSettings } from '#lib/contracts/contractSettings.ts'
import { usePactora } from '../parts/usePactora.ts'

/**
 * Saving also names the documents table as changed, since documents depend on these settings.
 */
const settings = workspaceSettings({
  table: 'pactora_settings',
  usual: contractSettings,
  alsoChanges: ['scrivana_documents'],
})

/** The workspace's contract settings. */
export function useContractSettings() {
  const { workspaceId, isAdmin } = usePactora()
  const { query, getSetting, setSetting, resetAll } = settings.useSettings(workspaceId)
  return {
    isLoading: query.isLoading,
    canChange: isAdmin,
    getSetting,
    // Turns the object that the controls pass into the two arguments the store takes.
    setSetting: ({ key, value }: { key: string; value: Json }) => setSetting(key, value),
    resetAll,
  }
}

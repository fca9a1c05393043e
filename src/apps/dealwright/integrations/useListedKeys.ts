/*
 * Turns the workspace's API keys into rows for a key list, keeping the query's loading and error
 * state around them.
 */
import type { ListedKey } from '#core/programs/ApiKeyList.tsx'
import type { QueryState } from '#core/ui/QueryView.tsx'
import { readList } from '#lib/read.ts'
import { useCrm } from '../records/crm.ts'
import { apiKeys } from './apiKeys.ts'

/** The keys in the addresses of forms, or those of programs. */
export function useListedKeys(isForm: boolean): QueryState<ListedKey[]> {
  const { workspaceId, pipelines } = useCrm()
  const { query } = apiKeys.useList(workspaceId)
  // A key with the 'form' permission belongs to forms, all others to programs, so no key is in
  // both lists. While loading, this stays undefined.
  const shown = query.data?.filter(
    ({ permissions }) => readList(permissions).includes('form') === isForm,
  )
  return {
    ...query,
    data: shown?.map((key) => {
      // Only the first pipeline found is named, even where a key has several scopes.
      const pipeline = pipelines.find(({ id }) => key.scopes.includes(id))?.name
      // No scopes means all pipelines. Where scopes match no known pipeline, the reach is
      // undefined and drops out, leaving for example "60 a minute".
      const reach = key.scopes.length ? pipeline : 'all pipelines'
      return {
        id: key.id,
        name: key.name,
        shown: key.key_prefix,
        permissions: isForm ? [] : readList(key.permissions).map(String),
        detail: [reach, `${key.rate_limit_per_min} a minute`].filter(Boolean).join(' · '),
        expiresAt: key.expires_at,
        lastUsedAt: key.last_used_at,
      }
    }),
  }
}

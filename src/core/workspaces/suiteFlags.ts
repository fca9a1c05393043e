import { useQuery } from '@tanstack/react-query'
import { useCallback } from 'react'
import { type Json, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { queryClient, tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { isObject, readBoolean, readList, readObject } from '#lib/read.ts'

/** Flags never fail their callers: whoever asks gets the fallback, and the console the reason. */
async function readSetting(key: string, complaint?: string): Promise<Json | undefined> {
  const { data, error } = await supabase
    .from('app_settings')
    .select('value')
    .eq('key', key)
    .maybeSingle()
  if (error && complaint) console.error(complaint, error)
  return data?.value
}

const appOrderQuery = tableQuery({
  key: ['app-order'],
  tables: ['app_settings'],
  staleTime: 60_000,
  read: async () => {
    const value = await readSetting('app_order')
    return readList(readObject(value).ids).filter((id) => typeof id === 'string')
  },
})

const noOrder: string[] = []

export function useAppOrder() {
  const { data: appOrder = noOrder } = useQuery(appOrderQuery)
  const invalidate = useCallback(
    () => queryClient.invalidateQueries({ queryKey: appOrderQuery.queryKey }),
    [],
  )
  return { appOrder, invalidate }
}

const superAdminQuery = (userId: string | undefined) =>
  tableQuery({
    key: ['is-super-admin', userId ?? null],
    tables: ['user_roles'],
    enabled: Boolean(userId),
    read: async () => {
      const { data, error } = await supabase
        .from('user_roles')
        .select('role')
        .eq('user_id', userId ?? '')
        .eq('role', 'super_admin')
        .maybeSingle()
      if (error) console.error('Error checking super admin status:', error)
      return Boolean(data)
    },
  })

const registrationQuery = tableQuery({
  key: ['app-settings', 'registration'],
  tables: ['app_settings'],
  read: async () => {
    const value = await readSetting('registration', 'Error fetching registration setting:')
    return !isObject(value) || readBoolean(value.enabled, true)
  },
})

export function useSuperAdmin() {
  const { user } = useAuth()
  const admin = useQuery(superAdminQuery(user?.id))
  const registration = useQuery(registrationQuery)
  return {
    isSuperAdmin: admin.data ?? false,
    isLoadingSuperAdmin: admin.isLoading,
    isRegistrationEnabled: registration.data ?? true,
    isLoadingSettings: registration.isLoading,
    /** Only super administrators may; the backend checks it, and sign-up asks the same row. */
    updateRegistrationEnabled: (enabled: boolean) =>
      write<void>({
        run: async () => {
          const row = {
            key: 'registration',
            value: { enabled },
            updated_at: new Date().toISOString(),
            updated_by: user?.id,
          }
          dataOf(await supabase.from('app_settings').upsert(row).select().single())
        },
        changes: ['app_settings'],
      }),
  }
}

import { type Row, type RowChange, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { slugOf } from '#lib/slug.ts'

export type CompanyPublicProfile = Row<'sharewick_public_profiles'>
export type CompanyFollower = Row<'sharewick_company_followers'>

const profileRecords = defineRecords({
  table: 'sharewick_public_profiles',
  key: 'sharewick-public-profile',
  scope: 'company_id',
  order: [['created_at', 'asc']],
})

const followerRecords = defineRecords({
  table: 'sharewick_company_followers',
  key: 'sharewick-company-followers',
  scope: 'company_id',
  order: [['requested_at', 'desc']],
})

/** A company's name as part of its address. */
export const profileSlug = (name: string): string => slugOf(name, 60)

const tables = ['sharewick_public_profiles', 'sharewick_company_followers'] as const

/** The company's public profile, and those who follow it or ask to. */
export function useCompanyPublicProfile(companyId: string | null | undefined, companyName: string) {
  const { user } = useAuth()
  const profiles = profileRecords.useList(companyId)
  const { rows: followers, ...followerList } = followerRecords.useList(companyId)
  const profile = profiles.rows[0]

  const requireCompany = () => {
    if (!companyId) throw new Error('No company')
    return companyId
  }

  return {
    profile,
    followers,
    pendingCount: followers.filter(({ status }) => status === 'pending').length,
    isLoading: profiles.isLoading || followerList.isLoading,
    profileQuery: profiles.query,
    followersQuery: followerList.query,

    saveProfile: (values: RowChange<'sharewick_public_profiles'>) =>
      write<CompanyPublicProfile>({
        run: async () => {
          const company_id = requireCompany()
          const slug = values.slug || profileSlug(companyName) || `co-${company_id.slice(0, 8)}`
          const rows = supabase.from('sharewick_public_profiles')
          const saved = profile
            ? rows.update(values).eq('id', profile.id)
            : rows.insert({ ...values, company_id, slug })
          const { data, error } = await saved.select().single()
          if (error && /duplicate/i.test(error.message))
            throw new Error('That URL is taken — pick another slug')
          return dataOf({ data, error }) as CompanyPublicProfile
        },
        changes: tables,
        success: 'Profile saved',
      }),

    approveFollower: (follower: CompanyFollower) =>
      write<void>({
        run: async () => {
          requireCompany()
          const { error } = await supabase.rpc('sharewick_approve_follower', {
            p_follower_id: follower.id,
          })
          if (error) throw new Error(error.message || 'Could not approve', { cause: error })
        },
        changes: tables,
        success: 'Follower approved',
      }),

    declineFollower: (id: string) =>
      write<void>({
        run: async () => {
          const decision = {
            status: 'declined',
            decided_at: new Date().toISOString(),
            decided_by: user?.id ?? null,
          }
          const { error } = await supabase
            .from('sharewick_company_followers')
            .update(decision)
            .eq('id', id)
            .select('id')
            .single()
          if (error) throw new Error('Could not decline', { cause: error })
        },
        changes: tables,
        success: 'Request declined',
      }),
  }
}

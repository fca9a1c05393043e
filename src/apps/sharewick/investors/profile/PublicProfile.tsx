import { Notice } from '#core/ui/Notice.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useEquity } from '../../frame/EquityProvider.tsx'
import { useCompanyPublicProfile } from '../../records/publicProfile.ts'
import { Followers } from './Followers.tsx'
import { ProfileForm } from './ProfileForm.tsx'

export default function PublicProfile() {
  const { companyId, company, canEdit } = useEquity()
  const {
    profile,
    profileQuery,
    saveProfile,
    followersQuery,
    pendingCount,
    approveFollower,
    declineFollower,
  } = useCompanyPublicProfile(companyId, company.name)

  return (
    <div className="grid max-w-6xl grid-cols-[minmax(0,1fr)_minmax(0,1fr)] items-start gap-10">
      <QueryView query={profileQuery} failure="The public profile could not be loaded.">
        {() => (
          <div className="flex flex-col gap-4">
            {!canEdit && <Notice>Only editors can change the profile.</Notice>}
            <ProfileForm
              key={companyId}
              profile={profile}
              companyName={company.name}
              canEdit={canEdit}
              onSave={saveProfile}
            />
          </div>
        )}
      </QueryView>
      <Followers
        query={followersQuery}
        pendingCount={pendingCount}
        {...(canEdit && { onApprove: approveFollower, onDecline: declineFollower })}
      />
    </div>
  )
}

import { BellPlus, Globe } from 'lucide-react'
import { useEffect } from 'react'
import { useParams } from 'react-router'
import { outsideButtonClass } from '#core/outside/OutsideButton.tsx'
import { OutsideMessage } from '#core/outside/OutsideMessage.tsx'
import { Card } from '#core/ui/Card.tsx'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import type { Database } from '#lib/database.generated.ts'
import { PortalHero } from '../PortalHero.tsx'
import { PortalShell } from '../PortalShell.tsx'
import { safeUrl } from '../safeUrl.ts'
import { useOutsideAnswer } from '../useOutsideAnswer.ts'

type PublishedProfile =
  Database['public']['Functions']['sharewick_public_profile']['Returns'][number]

/** A company as it presents itself to anyone, with the way to ask to follow it. */
export default function CompanyProfilePage() {
  const { slug } = useParams()
  const {
    answer: profile,
    failure,
    load,
  } = useOutsideAnswer<PublishedProfile>('sharewick-company-profile', 'slug', slug)

  useEffect(() => {
    document.title = profile?.company_name ?? 'Company'
  }, [profile])

  if (failure) {
    return (
      <OutsideMessage
        title="This profile can’t be shown"
        onRetry={failure.isFinal ? undefined : load}
      >
        {failure.text}
      </OutsideMessage>
    )
  }
  const website = safeUrl(profile?.website)
  return (
    <PortalShell>
      {profile ? (
        <>
          <PortalHero title={profile.company_name} subtitle={profile.headline ?? undefined} />
          {profile.about && (
            <Card className="whitespace-pre-line text-pretty text-lg">{profile.about}</Card>
          )}
          <a
            // Most who come here have no account yet. Whoever has one is led straight on.
            href={`/auth?mode=signup&redirect=/sharewick/follow/${profile.slug}`}
            className={outsideButtonClass()}
          >
            <BellPlus aria-hidden className="size-5" /> Ask to follow
          </a>
          <p className="text-pretty text-center text-muted-foreground">
            You ask with an account of your own, so that the company knows who you are.
          </p>
          {website && (
            <a href={website} rel="noreferrer" className={outsideButtonClass('secondary')}>
              <Globe aria-hidden className="size-5" /> {new URL(website).host}
            </a>
          )}
        </>
      ) : (
        <div role="status" aria-label="Loading" className="flex flex-col gap-4">
          <Skeleton className="h-28 w-full rounded-2xl" />
          <Skeleton className="h-40 w-full rounded-2xl" />
        </div>
      )}
    </PortalShell>
  )
}

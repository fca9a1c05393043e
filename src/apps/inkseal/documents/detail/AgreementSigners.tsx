import {
  BellRing,
  Ellipsis,
  Eye,
  MousePointerClick,
  Pencil,
  Timer,
  Trash2,
  UserPlus,
} from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { formatEventTime } from '#core/ui/eventTime.ts'
import { DropdownMenu, MenuItem } from '#core/ui/Menu.tsx'
import { Section } from '#core/ui/Page.tsx'
import { isSignerDone, mustSign } from '#lib/signing/signers.ts'
import { hasEnded } from '../../records/documents.ts'
import { useAgreementFields } from '../../records/fields.ts'
import type { SignerEngagement } from '../../records/signerEvents.ts'
import { type Signer, signerRecords } from '../../records/signers.ts'
import { isOpen } from './AgreementDetailPanel.tsx'
import type { TabProps } from './AgreementTabContent.tsx'
import { EngagementTimeline } from './EngagementTimeline.tsx'
import { SignerDialog } from './SignerDialog.tsx'
import { SignerProgressCard } from './SignerProgressCard.tsx'
import { StatTile } from './StatTile.tsx'

/** Who signs, how far each of them is, and what they did on the way. */
export function AgreementSigners({ agreement, signers, current, engagement, onRemind }: TabProps) {
  const { id, status } = agreement
  const { fields } = useAgreementFields(id)
  const [edited, setEdited] = useState<Signer | 'new'>()
  const mayChange = !hasEnded(status)

  const remove = async (signer: Signer) => {
    const isSure = await confirm({
      title: `Remove ${signer.name}?`,
      description: 'Their fields stay on the pages, for nobody.',
      confirmLabel: 'Remove',
      destructive: true,
    })
    if (isSure) await signerRecords.remove(signer.id)
  }

  return (
    <div className="flex flex-col gap-6">
      <Section
        title="Signers"
        description={
          agreement.signing_order === 'sequential' ? 'They sign one after another.' : undefined
        }
        actions={
          mayChange && (
            <Button variant="outline" size="sm" onClick={() => setEdited('new')}>
              <UserPlus aria-hidden /> Add signer
            </Button>
          )
        }
      >
        {signers.length === 0 && (
          <EmptyHint
            icon={UserPlus}
            title="No signers yet"
            hint="Add the people who have to sign."
          />
        )}
        {signers.map((signer, i) => (
          <SignerProgressCard
            key={signer.id}
            signer={signer}
            position={i}
            fields={fields.filter(({ signer_id }) => signer_id === signer.id)}
            hasLink={isOpen(status) && mayChange}
            menu={
              mayChange &&
              !isSignerDone(signer) && (
                <DropdownMenu
                  align="end"
                  trigger={
                    <Button
                      variant="ghost"
                      size="icon-sm"
                      aria-label={`Actions for ${signer.name}`}
                    >
                      <Ellipsis aria-hidden />
                    </Button>
                  }
                >
                  {current.includes(signer) && (
                    <MenuItem icon={BellRing} onClick={() => void onRemind(signer.id)}>
                      Remind
                    </MenuItem>
                  )}
                  <MenuItem icon={Pencil} onClick={() => setEdited(signer)}>
                    Edit
                  </MenuItem>
                  {(!mustSign(signer) || !signers.some(isSignerDone)) && (
                    <MenuItem icon={Trash2} destructive onClick={() => void remove(signer)}>
                      Remove
                    </MenuItem>
                  )}
                </DropdownMenu>
              )
            }
          >
            <Engagement of={engagement.engagementMap.get(signer.id)} />
          </SignerProgressCard>
        ))}
      </Section>
      <Section title="Engagement">
        <EngagementTimeline events={engagement.events} signers={signers} />
      </Section>
      {edited && (
        <SignerDialog
          agreement={agreement}
          signer={edited === 'new' ? undefined : edited}
          signers={signers}
          onClose={() => setEdited(undefined)}
        />
      )}
    </div>
  )
}

function Engagement({ of }: { of: SignerEngagement | undefined }) {
  if (!of) return null
  const seconds = Math.round(of.time_on_page_seconds)
  const last = of.last_activity_at && formatEventTime(of.last_activity_at, new Date())
  return (
    <div className="flex flex-wrap gap-1.5">
      <StatTile
        icon={MousePointerClick}
        value={of.link_clicked_at ? 'Opened' : 'Not opened'}
        label=""
        active={of.link_clicked_at !== null}
      />
      <StatTile
        icon={Timer}
        value={seconds < 60 ? `${seconds}s` : `${Math.round(seconds / 60)}m`}
        label="reading"
        active={seconds > 0}
      />
      <StatTile
        icon={Eye}
        value={`${of.engagement_score}%`}
        label="engaged"
        active={of.engagement_score > 0}
      />
      {last && (
        <span className="self-center text-muted-foreground text-xs" title={last.absolute}>
          {last.relative}
        </span>
      )}
    </div>
  )
}

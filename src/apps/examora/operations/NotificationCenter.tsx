/*
 * Shows by which channels messages go out and how many arrived, with the letter templates and the
 * alert rules on two further tabs. The channels are a fixed list; whether one has a place in the
 * app decides its badge and its button. The counts come from one query for the workspace, and
 * `told` turns them into a line of text. The other two tabs are components of their own, mounted
 * while chosen.
 */
import { useQuery } from '@tanstack/react-query'
import { Bell, Globe, Mail, MessageCircle, Smartphone } from 'lucide-react'
import { useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import type { Icon } from '#core/ui/icon.ts'
import { useNotation } from '#core/ui/notation.ts'
import { Tabs } from '#core/ui/Tabs.tsx'
import { TemplateLibrary } from '../letters/TemplateLibrary.tsx'
import { useExamora } from '../parts/useExamora.ts'
import { noticeFigures } from '../records/messages.ts'
import AssessmentAutomations from './AssessmentAutomations.tsx'

/**
 * One card on the channels tab. `label` is also its React key and has to be unique.
 */
interface Channel {
  label: string
  description: string
  icon: Icon
  /** Where it is looked after; without one, nothing sends by it. */
  place?: string
  /**
   * Under which key of the figures its numbers stand. Without one the card shows no numbers.
   */
  counts?: 'email' | 'notices' | 'webhooks'
}

/**
 * The order here is the order on the page. SMS and Slack have no place, so they read "Not in
 * force" and get no button.
 */
const channels: Channel[] = [
  {
    label: 'Email',
    description: 'Invitations, reminders and letters to candidates',
    icon: Mail,
    place: 'communications',
    counts: 'email',
  },
  {
    label: 'In-App',
    description: 'Results and requests, behind the bell of each colleague',
    icon: Bell,
    place: 'dashboard',
    counts: 'notices',
  },
  {
    label: 'Webhook',
    description: 'Other systems hear of results at once',
    icon: Globe,
    place: 'settings/integrations',
    counts: 'webhooks',
  },
  { label: 'SMS', description: 'No service for text messages is connected', icon: Smartphone },
  { label: 'Slack', description: 'Use a webhook to reach a channel', icon: MessageCircle },
]

/** By which ways people hear of something, in which words, and when. */
export default function NotificationCenter() {
  const { open } = useFrame()
  const { workspaceId, isAdmin } = useExamora()
  const { figure } = useNotation()
  // Cards are drawn before the figures are there; just the line with the numbers waits for them.
  const { data: figures } = useQuery(noticeFigures(workspaceId))
  const [tab, setTab] = useState<'channels' | 'templates' | 'rules'>('channels')
  // Puts a channel's numbers into words. Of 47 sent and 3 failed, 50 were tried, so the rate is 3
  // / 50 * 100 = 6 percent, next to 47 delivered.
  const told = (way: NonNullable<Channel['counts']>) => {
    // A channel that the figures do not mention counts as 0 sent and 0 failed.
    const { sent = 0, failed = 0 } = figures?.channels[way] ?? {}
    const all = sent + failed
    // Notices get no rate. Neither does a channel that has tried nothing, where 0 / 0 would give
    // NaN.
    const rate =
      way === 'notices' || all === 0 ? '' : ` · ${figure((failed / all) * 100, 1)}% fail rate`
    return `${figure(sent)} delivered${rate}`
  }
  // Places under settings offer their button to admins alone. Others still see the webhook card
  // and its numbers, but no way to open it.
  return (
    <>
      <Tabs
        label="Notifications"
        value={tab}
        onValueChange={setTab}
        tabs={[
          { value: 'channels', label: 'Channels' },
          { value: 'templates', label: 'Templates' },
          { value: 'rules', label: 'Alert rules' },
        ]}
      />
      {tab === 'templates' && <TemplateLibrary />}
      {tab === 'rules' && <AssessmentAutomations />}
      {tab === 'channels' &&
        channels.map(({ label, description, icon: Mark, place, counts }) => (
          <Card key={label} className="flex items-center gap-4">
            <Mark aria-hidden className="size-5 text-muted-foreground" />
            <span className="min-w-0 flex-1">
              <span className="flex items-center gap-2 font-medium">
                {label}
                <Badge tone={place ? 'success' : 'neutral'}>
                  {place ? 'Active' : 'Not in force'}
                </Badge>
              </span>
              <span className="block text-muted-foreground">{description}</span>
              {counts && figures && (
                <span className="block text-muted-foreground text-xs tabular-nums">
                  {told(counts)}
                </span>
              )}
            </span>
            {place && (isAdmin || !place.startsWith('settings')) && (
              <Button size="sm" variant="outline" onClick={() => open(place)}>
                Open
              </Button>
            )}
          </Card>
        ))}
    </>
  )
}

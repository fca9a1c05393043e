/*
 * Lists a workspace's push campaigns and opens a dialog to write or change one. The list text and
 * the dialog read the stored content through the same function, so both see the same four parts.
 * The dialog then works on its own copy in state, and nothing is written until the form is
 * submitted. Whether that adds a campaign or updates one depends on whether the dialog was given a
 * campaign.
 */
import { BellRing } from 'lucide-react'
import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { readObject, readText } from '#lib/read.ts'
import { useMarketing } from '../parts/useMarketing.ts'
import { ChannelList } from './ChannelList.tsx'
import { type ChannelCampaign, saveChannelCampaign } from './channelCampaigns.ts'
import { PlannedFor, plannedTime } from './PlannedFor.tsx'

/**
 * Reduces the stored JSON to exactly four texts, with an empty one as the fallback, so the inputs
 * have a string from the first render even for a new campaign. The dialog saves this object whole,
 * so a further key of the content has to be added here to be kept.
 */
const saidBy = (campaign: ChannelCampaign | undefined) => {
  const content = readObject(campaign?.content)
  const text = (key: string) => readText(content[key], '')
  return { title: text('title'), body: text('body'), icon: text('icon'), url: text('url') }
}

export default function PushNotifications() {
  return (
    <ChannelList
      channel="push"
      noun="push notifications"
      icon={BellRing}
      hint="A line on the screen of whoever allowed it: news, a sale, a new feature."
      textOf={(campaign) => {
        const { icon, title, body } = saidBy(campaign)
        // Empty parts are dropped before joining, so a campaign without an icon reads "Sale Ends
        // today" and has no leading space.
        return [icon, title, body].filter(Boolean).join(' ')
      }}
      dialog={(campaign, close) => <PushDialog campaign={campaign} onClose={close} />}
    />
  )
}

interface PushDialogProps {
  campaign: ChannelCampaign | undefined
  onClose: () => void
}

function PushDialog({ campaign, onClose }: PushDialogProps) {
  const { workspaceId = '' } = useMarketing()
  const [name, setName] = useState(campaign?.name ?? '')
  const [time, setTime] = useState(plannedTime(campaign))
  // Runs on mount only; a campaign that changes while the dialog is open does not overwrite what
  // is being typed.
  const [said, setSaid] = useState(() => saidBy(campaign))
  // Takes the key first and the value later, so one function serves all four inputs. It builds on
  // the state as it was before, so changing one text keeps the other three.
  const set = (key: keyof typeof said) => (value: string) =>
    setSaid((before) => ({ ...before, [key]: value }))
  return (
    <FormDialog
      title={campaign ? 'Push notification' : 'New push notification'}
      submitLabel="Save"
      canSubmit={name.trim() !== ''}
      onSubmit={() =>
        saveChannelCampaign(campaign, {
          workspace_id: workspaceId,
          channel: 'push',
          name: name.trim(),
          time,
          content: said,
        })
      }
      onClose={onClose}
    >
      <Field label="Name">
        <Input value={name} onValueChange={setName} />
      </Field>
      <Field label="Icon">
        <Input value={said.icon} onValueChange={set('icon')} placeholder="🚀" maxLength={8} />
      </Field>
      <Field label="Title" className="col-span-2">
        <Input value={said.title} onValueChange={set('title')} />
      </Field>
      <Field label="Text" className="col-span-2">
        <Textarea value={said.body} onChange={({ target }) => set('body')(target.value)} />
      </Field>
      <Field label="Where a press leads" className="col-span-2">
        <Input value={said.url} onValueChange={set('url')} placeholder="/sale" />
      </Field>
      <PlannedFor value={time} onChange={setTime} />
    </FormDialog>
  )
}

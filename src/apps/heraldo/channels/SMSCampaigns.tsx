/*
 * Lists a workspace's SMS campaigns and opens a dialog to write or change one. The message lives
 * as one text inside the campaign's JSON content; the list shows it and the dialog starts from it.
 * While somebody types, the help line recounts the characters and the SMS they take. Saving goes
 * through the same function as for the other channel, with the channel fixed to sms.
 */
import { MessageSquare } from 'lucide-react'
import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { readObject, readText } from '#lib/read.ts'
import { plural } from '#lib/text.ts'
import { useMarketing } from '../parts/useMarketing.ts'
import { ChannelList } from './ChannelList.tsx'
import { type ChannelCampaign, saveChannelCampaign } from './channelCampaigns.ts'
import { smsSegments } from './deliveryQuality.ts'
import { PlannedFor, plannedTime } from './PlannedFor.tsx'

/**
 * Reads from an undefined campaign as well, which is how a new one starts with an empty message.
 */
const messageOf = (campaign: ChannelCampaign | undefined) =>
  readText(readObject(campaign?.content).message, '')

export default function SMSCampaigns() {
  return (
    <ChannelList
      channel="sms"
      noun="SMS"
      icon={MessageSquare}
      hint="Short and at once: a reminder, a code, a sale that ends tonight."
      textOf={messageOf}
      dialog={(campaign, close) => <SmsDialog campaign={campaign} onClose={close} />}
    />
  )
}

interface SmsDialogProps {
  campaign: ChannelCampaign | undefined
  onClose: () => void
}

/**
 * On saving, the stored content is spread first and the message laid over it, so other keys in the
 * content survive an edit. The name is trimmed and must not be blank; the message is saved as
 * typed and may be empty.
 */
function SmsDialog({ campaign, onClose }: SmsDialogProps) {
  const { workspaceId = '' } = useMarketing()
  const [name, setName] = useState(campaign?.name ?? '')
  const [time, setTime] = useState(plannedTime(campaign))
  // The count in the help line follows this state: 160 characters are one SMS, 161 are two, and an
  // empty message still counts as one.
  const [message, setMessage] = useState(messageOf(campaign))
  return (
    <FormDialog
      title={campaign ? 'SMS campaign' : 'New SMS campaign'}
      submitLabel="Save"
      size="sm"
      canSubmit={name.trim() !== ''}
      onSubmit={() =>
        saveChannelCampaign(campaign, {
          workspace_id: workspaceId,
          channel: 'sms',
          name: name.trim(),
          time,
          content: { ...readObject(campaign?.content), message },
        })
      }
      onClose={onClose}
    >
      <Field label="Name">
        <Input value={name} onValueChange={setName} />
      </Field>
      <Field
        label="Message"
        help={`${message.length} characters, sent as ${plural(smsSegments(message), 'SMS', 'SMS')}. {{first_name}} stands for the reader’s name.`}
      >
        <Textarea value={message} onChange={({ target }) => setMessage(target.value)} />
      </Field>
      <PlannedFor value={time} onChange={setTime} />
    </FormDialog>
  )
}

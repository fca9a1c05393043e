/*
 * Edits one campaign and leads on to testing, approval and sending. useEdits holds the form
 * values, the names of the changed fields and the values as they were opened; the inputs, the
 * block list and the studio all write through edit. The dialogs for testing, approval and sending
 * work from the stored campaign or its id, so their commands save first. The side panel gets the
 * campaign with the unsaved subject, preview text and blocks laid over it.
 */
import { useQuery } from '@tanstack/react-query'
import { CalendarClock, FlaskConical, Save, Send, Sparkles, Stamp, Workflow } from 'lucide-react'
import { useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { useEdits } from '#core/frame/useEdits.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { writeMoment } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { toast } from '#core/ui/toast.tsx'
import { type EmailBlock, readBlocks } from '#lib/marketing/emailBlocks.ts'
import { readTest } from '#lib/marketing/subjectTest.ts'
import { readObject, readText } from '#lib/read.ts'
import { senderOf } from '../automations/automations.ts'
import { type Campaign, changeCampaign, checkOf, saveCampaign } from '../records/campaigns.ts'
import { AskForReviewDialog } from './AskForReviewDialog.tsx'
import { BlockList } from './BlockList.tsx'
import { CampaignSide } from './CampaignSide.tsx'
import { SendDialog } from './SendDialog.tsx'
import { SendTestDialog } from './SendTestDialog.tsx'
import { StudioDialog } from './StudioDialog.tsx'
import { TargetChoice } from './TargetChoice.tsx'
import { TestPanel } from './TestPanel.tsx'

/**
 * Turns the record into what the inputs can hold. A missing subject or preheader becomes an empty
 * string, the tags ['news', 'spring'] become the line "news, spring", and the test and blocks are
 * read out of their JSON.
 */
const valuesOf = (campaign: Campaign) => ({
  name: campaign.name,
  subject: campaign.subject ?? '',
  preheader: campaign.preheader ?? '',
  audience_id: campaign.audience_id,
  segment_id: campaign.segment_id,
  former_target: campaign.former_target,
  tags: campaign.tags.join(', '),
  test: readTest(campaign.ab_config),
  blocks: readBlocks(campaign.content),
})

/**
 * Leaves out blocks and test, which saveCampaign takes as separate arguments, and turns the tag
 * line back into a list. "news, , spring " gives ['news', 'spring'], because flatMap drops the
 * empty list that stands for a blank piece. A tag typed twice stays twice.
 */
const headOf = ({ blocks: _, test: __, tags, ...head }: ReturnType<typeof valuesOf>) => ({
  ...head,
  tags: tags.split(',').flatMap((tag) => tag.trim() || []),
})

/** Where a newsletter is written: its head, its blocks, and beside them how it will look. */
export function CampaignEditor({ campaign }: { campaign: Campaign }) {
  const { id } = campaign
  // The id is part of the key, which keeps the edits of different campaigns apart.
  const { values, changed, opened, edit, settle } = useEdits(`campaign ${id}`, valuesOf(campaign))
  // A single state for all four dialogs, so at most one is open; undefined means none.
  const [dialog, setDialog] = useState<'send' | 'review' | 'studio' | 'test'>()
  const { data: automation } = useQuery(senderOf(campaign))
  const isPlanned = campaign.status === 'scheduled'
  // Says what keeps a planned campaign from going out. With a gap, the notice about the planned
  // time becomes a warning.
  const gap = useQuery(checkOf(campaign, isPlanned)).data?.gap
  const { open } = useFrame()
  // Replaces only the blocks, so whatever else the stored content holds reaches the side panel
  // unchanged.
  const content = { ...readObject(campaign.content), blocks: values.blocks }
  const editBlocks = (blocks: EmailBlock[]) => edit({ blocks })

  const save = async () => {
    // Lets after call save each time: without changes nothing is written and the next step follows
    // at once.
    if (changed.length === 0) return
    const { blocks, test } = values
    // The head goes along both as it was opened and as it is now. Blocks and test are passed only
    // when they were changed here; otherwise undefined is passed in their place. A name of nothing
    // but spaces falls back to the opened one, so a campaign cannot lose its name by clearing the
    // field.
    const isDoubled = await saveCampaign(
      id,
      {
        opened: headOf(opened),
        own: headOf({ ...values, name: values.name.trim() || opened.name }),
      },
      changed.includes('blocks') ? { opened: opened.blocks, blocks } : undefined,
      changed.includes('test') ? { opened: opened.test, test } : undefined,
    )
    if (isDoubled) {
      toast.warning('A colleague changed the same block. Both texts are there now: keep one.')
    }
    await settle('heraldo_campaigns')
    // An edit can open a gap in a campaign that is already planned, so the database checks it
    // again once the changes are stored. The answer leads only to a warning: the save stands and
    // the schedule is not touched here.
    if (isPlanned) {
      const [check] = await callDatabase('heraldo_check_campaign', { p_campaign_id: id })
      if (check?.gap)
        toast.warning('Saved, but it won’t go out as planned', { description: check.gap })
    }
  }
  // Makes a handler that saves before it goes on. If save rejects, next does not run, so no dialog
  // opens over edits that were not stored.
  const after = (next: () => unknown) => async () => {
    await save()
    await next()
  }

  // The order counts: the toolbar draws the commands as listed and highlights the last one. That
  // is the way back to the steps for an automatic campaign, cancelling for a scheduled one, and
  // sending for the rest.
  const commands: Command[] = [
    {
      id: 'campaign.save',
      label: 'Save',
      icon: Save,
      shortcut: '⌘S',
      available: changed.length > 0,
      run: save,
    },
    {
      id: 'campaign.studio',
      label: 'AI Studio',
      icon: Sparkles,
      // Opens without saving, because the studio gets the blocks from the form and its results go
      // back into the form.
      run: () => setDialog('studio'),
    },
    {
      id: 'campaign.test',
      label: 'Send a test',
      icon: FlaskConical,
      run: after(() => setDialog('test')),
    },
    {
      id: 'campaign.review',
      label: 'Request Approval',
      icon: Stamp,
      available: ['draft', 'scheduled'].includes(campaign.status) && !campaign.is_automatic,
      run: after(() => setDialog('review')),
    },
    campaign.is_automatic
      ? {
          id: 'campaign.back',
          label: 'Back to the steps',
          icon: Workflow,
          available: automation !== undefined,
          run: after(() => open(automation ? `automation/${automation.id}` : 'automations')),
        }
      : campaign.status === 'scheduled'
        ? {
            id: 'campaign.cancel',
            label: 'Cancel sending',
            icon: CalendarClock,
            // Does not save first, unlike sending, so cancelling leaves unsaved edits unwritten.
            run: () => changeCampaign(id, 'cancel'),
          }
        : { id: 'campaign.send', label: 'Send…', icon: Send, run: after(() => setDialog('send')) },
  ]
  useCommands(commands)
  // Empty when no time is planned, and then neither of the two notices about the sending appears.
  const time = readText(readObject(campaign.schedule).scheduled_at, '')

  // An automatic campaign shows no target and no subject test. The content is cast to never to fit
  // the type of the record, so the compiler does not check its shape there.
  return (
    <>
      <Toolbar className="justify-end">
        {commands.map((command, place) => (
          <CommandButton
            key={command.id}
            command={command}
            variant={place === commands.length - 1 ? 'default' : 'outline'}
          />
        ))}
      </Toolbar>
      {campaign.is_automatic && (
        <Notice>
          {automation ? `“${automation.name}”` : 'An automation'} sends this to each reader who
          comes to its step.
        </Notice>
      )}
      {time && gap && (
        <Notice tone="warning" title={`This won’t go out on ${writeMoment(time)}`}>
          {gap}
        </Notice>
      )}
      {time && !gap && <Notice>This goes out on {writeMoment(time)}, as it stands then.</Notice>}
      <div className="grid grid-cols-1 min-h-0 flex-1 items-start gap-6 lg:grid-cols-2">
        <div className="flex min-w-0 flex-col gap-4">
          <div className="grid grid-cols-1 gap-4 sm:grid-cols-2">
            <Field label="Name">
              <Input value={values.name} onValueChange={(name) => edit({ name })} />
            </Field>
            {!campaign.is_automatic && (
              <Field label="To">
                <TargetChoice campaign={values} onChange={edit} />
              </Field>
            )}
            <Field label="Subject" className="sm:col-span-2">
              <Input
                value={values.subject}
                onValueChange={(subject) => edit({ subject })}
                placeholder="What it is about, in a few words"
              />
            </Field>
            <Field
              label="Preview text"
              help="Stands after the subject in most inboxes."
              className="sm:col-span-2"
            >
              <Input value={values.preheader} onValueChange={(preheader) => edit({ preheader })} />
            </Field>
            <Field
              label="Tags"
              help="Parted by commas. One that is a topic of your preference page reaches those who chose it."
              className="sm:col-span-2"
            >
              <Input value={values.tags} onValueChange={(tags) => edit({ tags })} />
            </Field>
          </div>
          {!campaign.is_automatic && (
            <TestPanel
              subject={values.subject}
              test={values.test}
              onChange={(test) => edit({ test })}
            />
          )}
          <BlockList
            workspaceId={campaign.workspace_id}
            blocks={values.blocks}
            onChange={editBlocks}
          />
        </div>
        <CampaignSide
          onKeep={save}
          campaign={{
            ...campaign,
            subject: values.subject,
            preheader: values.preheader,
            content: content as never,
          }}
        />
      </div>
      {dialog === 'studio' && (
        <StudioDialog
          workspaceId={campaign.workspace_id}
          blocks={values.blocks}
          onSubject={(subject) => edit({ subject })}
          onDraft={(subject, blocks) => {
            // A subject already in the form wins over the one from the draft, and the drafted
            // blocks go below the existing ones. Taking a draft therefore overwrites nothing,
            // whereas onSubject replaces the subject.
            edit({ subject: values.subject || subject })
            editBlocks([...values.blocks, ...blocks])
          }}
          onClose={() => setDialog(undefined)}
        />
      )}
      {dialog === 'send' && <SendDialog campaign={campaign} onClose={() => setDialog(undefined)} />}
      {dialog === 'test' && <SendTestDialog id={id} onClose={() => setDialog(undefined)} />}
      {dialog === 'review' && (
        <AskForReviewDialog campaign={campaign} onClose={() => setDialog(undefined)} />
      )}
    </>
  )
}

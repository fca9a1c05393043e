/*
 * Copies campaigns, either directly into a new draft of the same workspace or by way of a JSON
 * file that can be read into another one. Exporting loads the row, picks the fields that make
 * sense elsewhere and saves them as text; importing parses such a text, checks it and adds a
 * draft. Writer and reader share the format tag and the list of fields, so a change to one needs
 * the matching change in the other.
 */
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { toast } from '#core/ui/toast.tsx'
import { isObject, readFilled, readList, readObject, readText } from '#lib/read.ts'
import { addCampaign, type Campaign } from '../records/campaigns.ts'

/**
 * Reading demands exactly this tag, so a new value here makes all files exported before
 * unreadable.
 */
const format = 'heraldo-export-v1'

/** A new draft with the same content, for the same readers. */
export const duplicateCampaign = (source: Campaign) =>
  addCampaign(
    {
      workspace_id: source.workspace_id,
      name: `${source.name} (Copy)`,
      subject: source.subject,
      preheader: source.preheader,
      type: source.type,
      channel: source.channel,
      audience_id: source.audience_id,
      segment_id: source.segment_id,
      former_target: source.former_target,
      template_id: source.template_id,
      content: source.content,
      tags: source.tags,
    },
    'Campaign duplicated',
  )

/** What of a campaign makes sense elsewhere: its content, and nothing of its readers. */
export function campaignAsFile(campaign: Campaign, now = new Date()) {
  // The fields are picked by name, which keeps ids, workspace and readers out of the file. A new
  // column stays out too until it is added here and in readCampaignFile.
  const { name, subject, preheader, type, channel, content, ab_config, tags } = campaign
  return {
    name: `${name.replace(/[^\p{L}\p{M}\p{N}]/gu, '_')}_export.json`,
    text: JSON.stringify(
      {
        _format: format,
        _exported_at: now.toISOString(),
        campaign: { name, subject, preheader, type, channel, content, ab_config, tags },
      },
      null,
      2,
    ),
  }
}

export async function exportCampaign(id: string): Promise<void> {
  // With maybeSingle a missing row is no error but null, which leads to the message below.
  const found = dataOf(await supabase.from('heraldo_campaigns').select().eq('id', id).maybeSingle())
  if (!found) return void toast.error('Not found')
  const { name, text } = campaignAsFile(found)
  saveTextFile(name, text, 'application/json')
  toast.success('Campaign exported')
}

/** The draft that a campaign's file describes; throws what is wrong with it. */
export function readCampaignFile(text: string) {
  let parsed: unknown
  try {
    parsed = JSON.parse(text)
  } catch {
    throw new Error('Invalid JSON: could not parse campaign export')
  }
  const { _format, campaign } = readObject(parsed)
  const name = readFilled(readObject(campaign).name)
  // Tag and name are the only things a file must have. Whatever else is absent or of the wrong
  // kind gets a default below, such as an empty list of blocks for content.
  if (_format !== format || !name) throw new Error('Invalid campaign export format')
  const { subject, preheader, type, channel, content, ab_config, tags } = readObject(campaign)
  return {
    name: `${name} (Imported)`,
    subject: readFilled(subject) ?? null,
    preheader: readFilled(preheader) ?? null,
    type: readText(type, 'regular'),
    channel: readText(channel, 'email'),
    content: (isObject(content) ? content : { blocks: [] }) as never,
    ab_config: (isObject(ab_config) ? ab_config : null) as never,
    tags: readList(tags).flatMap((tag) => readFilled(tag) ?? []),
  }
}

export async function importCampaign(text: string, workspaceId: string): Promise<void> {
  let draft: ReturnType<typeof readCampaignFile>
  try {
    draft = readCampaignFile(text)
  } catch (error) {
    // Only reading is inside the try, so its messages are shown as they are, while a failure of
    // addCampaign goes on to the caller.
    return void toast.error((error as Error).message)
  }
  // The draft is built from named fields, so a workspace_id written into the file can't replace
  // this one.
  await addCampaign({ workspace_id: workspaceId, ...draft }, 'Campaign imported successfully')
}

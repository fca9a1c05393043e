/*
 * Lists a workspace's tagged links with their clicks, and opens a dialog for a new link or for one
 * that is there. Rows come from utmLinks, which also does the adding, switching and deleting. One
 * state, opened, decides which dialog shows. The address is tagged once, when a link is created,
 * and stored as full_url; the list and the dialog of a link only read it from there. Without
 * canEdit a person can still look and copy, but not create, switch or delete.
 */
import { Copy, Link as LinkIcon, Power, Trash2 } from 'lucide-react'
import { useState } from 'react'
import type { Row } from '#core/data/client.ts'
import { publicLink } from '#core/data/pageSettings.ts'
import { defineRecords } from '#core/data/records.ts'
import { CopyField } from '#core/programs/CopyField.tsx'
import { Badge, type Tone } from '#core/ui/Badge.tsx'
import { Bar } from '#core/ui/Bar.tsx'
import { Card } from '#core/ui/Card.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { copyText } from '#core/ui/copyText.ts'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { Page, Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { safeLink } from '#lib/richText/safeLink.ts'
import { matchesSearch } from '#lib/text.ts'
import { relativeTime } from '../parts/relativeTime.ts'
import { useMarketing } from '../parts/useMarketing.ts'
import { taggedAddress } from './taggedAddress.ts'

type UtmLink = Row<'heraldo_utm_links'>

/**
 * Newest first. Rows belong to a workspace through workspace_id, so useList is handed one and
 * NewLink puts it on the row it adds.
 */
const utmLinks = defineRecords({
  table: 'heraldo_utm_links',
  key: 'heraldo-utm-links',
  scope: 'workspace_id',
  order: [['created_at', 'desc']],
  messages: { added: 'UTM link created', removed: 'Link deleted' },
})

/**
 * Looked up by the source exactly as stored, so "Google" with a capital misses "google" and gets
 * the outline badge, like a source that isn't listed.
 */
const sourceTones: Record<string, Tone> = {
  email: 'primary',
  google: 'destructive',
  twitter: 'success',
  linkedin: 'warning',
  facebook: 'neutral',
}

/** Addresses that tell where their visitors came from, with a short form and its clicks. */
export default function UTMLinksManager() {
  // Without a current workspace the id is undefined, and the dialog for a new link stays closed
  // even when opened is 'new'.
  const { workspaceId, canEdit } = useMarketing()
  const { query } = utmLinks.useList(workspaceId)
  const [search, setSearch] = useState('')
  // Holds the row as it was when clicked. The dialog therefore looks its id up in the current data
  // first, so that the label of the switch follows a change; the held row only steps in where the
  // data no longer has that id.
  const [opened, setOpened] = useState<UtmLink | 'new'>()
  // The one command stands behind the toolbar button, the empty state and the registered commands,
  // so all three follow canEdit together.
  const create: Command = {
    id: 'link.new',
    label: 'New link',
    icon: LinkIcon,
    available: canEdit,
    run: () => setOpened('new'),
  }
  useCommands([create])
  // Taken over all links, not just those the search leaves, so bars keep their length while
  // someone types. With 40 and 10 clicks it is 40, and the bars fill to 1 and 0.25. The 1 covers
  // an empty list and links without clicks, where a division by 0 would give NaN.
  const most = Math.max(1, ...(query.data ?? []).map(({ click_count }) => click_count))
  return (
    <Page>
      <Toolbar>
        <SearchField label="Search links" value={search} onValueChange={setSearch} />
        <span className="ml-auto">
          <CommandButton command={create} variant="default" />
        </span>
      </Toolbar>
      <QueryView
        query={query}
        failure="The links could not be loaded."
        empty={
          <EmptyState
            isSecondOffer
            icon={LinkIcon}
            title="No links yet"
            description="Tag an address, share its short form, and see how many came by it."
            command={create}
          />
        }
      >
        {(rows) => (
          <Card className="divide-y p-0">
            {rows
              .filter((link) =>
                matchesSearch(search, [link.name, link.utm_source, link.utm_campaign]),
              )
              .map((link) => (
                <LinkRow
                  key={link.id}
                  link={link}
                  most={most}
                  canEdit={canEdit}
                  onOpen={() => setOpened(link)}
                />
              ))}
          </Card>
        )}
      </QueryView>
      {opened === 'new' && workspaceId && (
        <NewLink workspaceId={workspaceId} onClose={() => setOpened(undefined)} />
      )}
      {opened && opened !== 'new' && (
        <LinkDialog
          link={query.data?.find(({ id }) => id === opened.id) ?? opened}
          canEdit={canEdit}
          onClose={() => setOpened(undefined)}
        />
      )}
    </Page>
  )
}

/**
 * The path must match the route /go/:code that ShortLink reads its code from. A link without a
 * code falls back to its tagged address, so the copy field still has something to offer.
 */
const shortAddress = ({ short_code, full_url }: UtmLink) =>
  short_code ? publicLink(`/go/${short_code}`) : full_url

interface LinkRowProps {
  link: UtmLink
  /** The clicks of the link with the most. */
  most: number
  canEdit: boolean
  onOpen: () => void
}

/**
 * The name's button stretches over the whole row through its after: layer, which needs the
 * relative on the row. The buttons at the end are raised by z-1; without it that layer would cover
 * them and a click on Delete would open the link.
 */
function LinkRow({ link, most, canEdit, onOpen }: LinkRowProps) {
  const copy = async () => {
    await copyText(link.full_url)
  }
  return (
    <div className="relative flex items-center gap-4 px-4 py-2.5 hover:bg-accent/50">
      <LinkIcon aria-hidden className="size-4 shrink-0 text-muted-foreground" />
      <div className="min-w-0 flex-1">
        <button
          type="button"
          onClick={onOpen}
          className="block max-w-full truncate font-medium after:absolute after:inset-0"
        >
          {link.name}
          {!link.is_active && <Badge className="ml-2">Inactive</Badge>}
        </button>
        <p className="flex items-center gap-1.5 text-muted-foreground text-xs">
          <Badge tone={sourceTones[link.utm_source] ?? 'outline'}>{link.utm_source}</Badge>
          <span className="shrink-0">{link.utm_medium} •</span>
          <code className="truncate">{link.utm_campaign}</code>
        </p>
      </div>
      <span className="w-28 max-md:hidden">
        <Bar fraction={link.click_count / most} />
      </span>
      <span className="w-20 text-right tabular-nums">
        {writeFigure(link.click_count)}
        <span className="block text-muted-foreground text-xs">
          {writeFigure(link.unique_clicks)} unique
        </span>
      </span>
      <span className="w-16 text-right text-muted-foreground text-xs">
        {relativeTime(link.last_clicked_at)}
      </span>
      <span className="relative z-1 flex">
        <IconButton icon={Copy} label={`Copy ${link.name}`} variant="ghost" onClick={copy} />
        {canEdit && (
          <IconButton
            icon={Trash2}
            label={`Delete ${link.name}`}
            variant="ghost"
            onClick={() => utmLinks.remove(link.id)}
          />
        )}
      </span>
    </div>
  )
}

interface LinkDialogProps {
  link: UtmLink
  canEdit: boolean
  onClose: () => void
}

/**
 * Shows a link that exists. Its name, address and tags can't be changed here, only whether the
 * short link is on.
 */
function LinkDialog({ link, canEdit, onClose }: LinkDialogProps) {
  const { id, is_active } = link
  return (
    <Dialog open onOpenChange={onClose} title={link.name}>
      <DialogBody className="flex flex-col gap-4 pb-5">
        <div>
          <p className="font-medium">Short link</p>
          <CopyField label="the short link" value={shortAddress(link)} />
          <p className="text-muted-foreground text-xs">Only its clicks are counted.</p>
        </div>
        <div>
          <p className="font-medium">Tagged address</p>
          <CopyField label="the tagged address" value={link.full_url} />
        </div>
        {canEdit && (
          <CommandButton
            variant="outline"
            command={{
              id: `link.switch.${id}`,
              label: is_active ? 'Switch the short link off' : 'Switch the short link on',
              icon: Power,
              // The new state is the opposite of the row being shown, which is why the dialog must
              // be given the current row and not the one first clicked.
              run: () => utmLinks.update({ id, is_active: !is_active }),
            }}
          />
        )}
      </DialogBody>
    </Dialog>
  )
}

/**
 * Mounted afresh each time it is opened, so what was typed and then closed is gone.
 */
function NewLink({ workspaceId, onClose }: { workspaceId: string; onClose: () => void }) {
  // The keys are column names as well as field names: they are spread into the new row, and an
  // error comes back under the same key. Source and medium start filled, so name and campaign are
  // all that submitting still waits for.
  const [values, setValues] = useState({
    name: '',
    base_url: '',
    utm_source: 'email',
    utm_medium: 'newsletter',
    utm_campaign: '',
    utm_term: '',
    utm_content: '',
  })
  // Builds on the state before, so two changes in one render don't undo each other.
  const set = (key: keyof typeof values) => (value: string) =>
    setValues((before) => ({ ...before, [key]: value }))
  // Worked out on each render, so the preview under the fields and the stored address start from
  // the same base.
  const base = safeLink(values.base_url)
  // Undefined where there is no base, which counts as no, just as an address of another kind does.
  const isWeb = base?.startsWith('http')
  const line = (key: keyof typeof values, label: string, placeholder?: string) => (
    <Field label={label} name={key}>
      <Input value={values[key]} onValueChange={set(key)} placeholder={placeholder} />
    </Field>
  )
  return (
    <FormDialog
      title="New link"
      submitLabel="Create"
      canSubmit={[values.name, values.utm_source, values.utm_medium, values.utm_campaign].every(
        (text) => text.trim(),
      )}
      onSubmit={async () => {
        // Leaves before anything is written, with the message under the key of the address field.
        if (!base || !isWeb) return { base_url: 'An address begins with https://.' }
        // Blank texts become null: a keyword of "  " is stored as null, and " spring_sale " as
        // "spring_sale". The four texts that canSubmit asks for can't end up null. The cast is
        // needed because fromEntries forgets the keys, and it hides the nulls from the type.
        const tags = Object.fromEntries(
          Object.entries(values).map(([key, value]) => [key, value.trim() || null]),
        ) as unknown as typeof values
        // base_url has to come after the tags, or the text as typed would overwrite the checked
        // base. The untrimmed values can go to taggedAddress, which trims each tag itself and
        // leaves out blank ones, so address and columns agree.
        await utmLinks.add({
          ...tags,
          workspace_id: workspaceId,
          base_url: base,
          full_url: taggedAddress(base, values),
        })
      }}
      onClose={onClose}
    >
      {line('name', 'Name', 'Spring sale, first email')}
      {line('base_url', 'Address', 'https://')}
      {line('utm_source', 'Source', 'email')}
      {line('utm_medium', 'Medium', 'newsletter')}
      {line('utm_campaign', 'Campaign', 'spring_sale')}
      {line('utm_content', 'Content', 'hero_cta')}
      {line('utm_term', 'Keyword')}
      {base && isWeb && (
        <p className="wrap-anywhere col-span-2 text-muted-foreground text-xs">
          {taggedAddress(base, values)}
        </p>
      )}
    </FormDialog>
  )
}

import { Copy, Send, Star, Trash } from 'lucide-react'
import { useMemo, useState } from 'react'
import { publicFileAddress } from '#core/files/publicFileAddress.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Page, Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { fillIn } from '#lib/fillIn.ts'
import { renderEmailHtml } from '#lib/marketing/emailHtml.ts'
import { capitalize } from '#lib/text.ts'
import { useMarketing } from '../parts/useMarketing.ts'
import { addCampaign } from '../records/campaigns.ts'
import { type Template, templates } from '../records/content.ts'
import { starters } from './starters.ts'

type Shown = Pick<Template, 'id' | 'name' | 'category' | 'subject' | 'content'> &
  Partial<Pick<Template, 'is_favorite' | 'is_system'>>

/** Emails to begin with: those of the workspace, and a few that come with the app. */
export default function TemplateGallery() {
  const { workspaceId } = useMarketing()
  const { query } = templates.useList(workspaceId)
  return (
    <Page>
      <QueryView query={query} failure="The templates could not be loaded.">
        {(own) =>
          own.length > 0 && (
            <Section title="Yours">
              <Cards list={own} />
            </Section>
          )
        }
      </QueryView>
      <Section
        title="To begin with"
        description="Save any campaign as a template, and it stands here too."
      >
        <Cards list={starters} />
      </Section>
    </Page>
  )
}

const Cards = ({ list }: { list: readonly Shown[] }) => (
  <ul className="grid grid-cols-[repeat(auto-fill,minmax(15rem,1fr))] gap-4">
    {list.map((template) => (
      <li key={template.id}>
        <TemplateCard template={template} />
      </li>
    ))}
  </ul>
)

function TemplateCard({ template }: { template: Shown }) {
  const { workspaceId, canEdit } = useMarketing()
  const { open } = useFrame()
  const { id, name, category, subject, content } = template
  const isStored = !id.startsWith('starter-')
  const [isOpen, setOpen] = useState(false)
  const html = useMemo(
    () => fillIn(publicFileAddress(renderEmailHtml({ subject, content })), { first_name: 'Alex' }),
    [subject, content],
  )
  const use = async () => {
    if (!workspaceId) return
    const campaign = await addCampaign(
      {
        workspace_id: workspaceId,
        name,
        subject,
        content,
        template_id: isStored ? id : null,
      },
      'Campaign created',
    )
    open(`campaign/${campaign.id}`)
  }
  const duplicate = () =>
    workspaceId &&
    templates.add({
      workspace_id: workspaceId,
      name: `${name} (Copy)`,
      category,
      subject,
      content,
    })
  const remove = async () => {
    const question = { title: `Delete “${name}”?`, confirmLabel: 'Delete', destructive: true }
    if (await confirm(question)) await templates.remove(id)
  }
  return (
    <Card className="overflow-hidden p-0">
      <div className="relative h-44 overflow-hidden border-b bg-white">
        <iframe
          aria-hidden
          title={name}
          sandbox=""
          srcDoc={html}
          tabIndex={-1}
          className="pointer-events-none h-[30rem] w-[40rem] origin-top-left scale-[0.4]"
        />
        <button
          type="button"
          aria-label={`Preview ${name}`}
          className="absolute inset-0"
          onClick={() => setOpen(true)}
        />
      </div>
      {isOpen && (
        <Dialog open onOpenChange={setOpen} size="lg" title={name}>
          <DialogBody className="pb-5">
            <iframe
              title={`Preview of ${name}`}
              sandbox=""
              srcDoc={html}
              className="h-[65vh] w-full rounded-lg border bg-white"
            />
          </DialogBody>
        </Dialog>
      )}
      <div className="flex flex-col gap-2 p-3">
        <p className="flex items-center gap-2">
          <span className="min-w-0 flex-1 truncate font-medium">{name}</span>
          <Badge>{capitalize(category)}</Badge>
          {template.is_system && <Badge>System</Badge>}
        </p>
        <p className="truncate text-muted-foreground text-xs">{subject}</p>
        {canEdit && (
          <div className="flex items-center gap-1">
            <Button size="sm" onClick={use}>
              <Send aria-hidden /> Use This
            </Button>
            <IconButton
              icon={Copy}
              label="Duplicate"
              variant="ghost"
              size="icon-sm"
              onClick={duplicate}
            />
            {isStored && (
              <>
                <IconButton
                  icon={Star}
                  label={template.is_favorite ? 'No longer a favourite' : 'Favourite'}
                  variant="ghost"
                  size="icon-sm"
                  className={template.is_favorite ? 'text-warning' : undefined}
                  onClick={() => templates.update({ id, is_favorite: !template.is_favorite })}
                />
                {!template.is_system && (
                  <IconButton
                    icon={Trash}
                    label="Delete"
                    variant="ghost"
                    size="icon-sm"
                    onClick={remove}
                  />
                )}
              </>
            )}
          </div>
        )}
      </div>
    </Card>
  )
}

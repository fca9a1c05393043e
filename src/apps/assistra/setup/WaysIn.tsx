/*
 * Shows and changes the ways customers reach the workspace: the support mailbox, the public help
 * desk and the survey mail. One query loads all three, and the view below draws them once the data
 * is there. The switches keep no state of their own; they show what the query last returned, and
 * flipping one starts a write. The only local state is whether the mailbox form is open.
 */
import { useQuery } from '@tanstack/react-query'
import { Copy, ExternalLink } from 'lucide-react'
import { useState } from 'react'
import { publicLink } from '#core/data/pageSettings.ts'
import { copyLink } from '#core/outside/ShareLinkDialog.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { timeAgo } from '#lib/relativeTime.ts'
import { HelpdeskSettingRow } from '../parts/HelpdeskSettingRow.tsx'
import { MailStateNotice } from '../parts/MailStateNotice.tsx'
import { useNow } from '../parts/useNow.ts'
import { useHelpdesk } from '../records/desk.ts'
import { MailboxDialog } from './MailboxDialog.tsx'
import { openDesk, removeMailbox, setupOf, switchSurveys } from './setup.ts'

/** How customers reach this workspace, and whether they are asked how it was. */
export default function WaysIn() {
  const { workspaceId = '' } = useHelpdesk()
  // Without a workspace id the query stays disabled, so nothing is read until the workspace is
  // known.
  const query = useQuery(setupOf(workspaceId || undefined))
  // The form is mounted only while this is true. Each opening therefore starts from the mailbox as
  // it was last loaded, and entries that were given up are gone.
  const [isEditing, setEditing] = useState(false)
  // The moment against which the age of the last mailbox read is worded. A mailbox that has not
  // been read yet has no read_at, and that part of the line is left out.
  const now = new Date(useNow())
  // The content is a function of the loaded data, so the code inside can rely on having it.
  // Mailbox and desk can still be null there: the workspace may have neither, and then the texts
  // and buttons offer to set one up.
  return (
    <QueryView query={query} failure="The settings could not be loaded.">
      {({ mailbox, hasSurveys, desk }) => {
        // Null as long as the workspace has no desk row. A desk that was closed still has its
        // token and so an address, which is why the link row below also asks for isActive. Opening
        // the desk again changes that flag alone and not the token. The link opens with noopener,
        // so the new page gets no handle on this window.
        const address = desk && publicLink(`/support/${desk.token}`)
        return (
          <div className="flex max-w-3xl flex-col gap-4">
            <MailStateNotice />
            {mailbox?.error && (
              <Notice tone="warning" title="Mail from customers can’t be read at the moment">
                {mailbox.error} It is tried again each minute, and nothing is lost.
              </Notice>
            )}
            <Card className="py-1">
              <HelpdeskSettingRow
                label="Support address"
                description={
                  mailbox ? (
                    <>
                      {mailbox.address}
                      {mailbox.read_at && `, read ${timeAgo(mailbox.read_at, now)}`}
                    </>
                  ) : (
                    'Name a mailbox, and each mail to it becomes a ticket. Until then, customers answer through a form.'
                  )
                }
              >
                <div className="flex gap-2">
                  {mailbox && (
                    <Button
                      variant="ghost"
                      onClick={async () => {
                        // Removing takes a second yes, since it deletes the mailbox row with its
                        // server and user name. To read the mailbox again, somebody has to enter
                        // them anew.
                        const agreed = await confirm({
                          title: 'Stop reading this mailbox?',
                          description:
                            'New mail stays there, and becomes no ticket. All tickets remain.',
                          confirmLabel: 'Stop',
                          destructive: true,
                        })
                        // A refusal ends here, with nothing deleted.
                        if (agreed) await removeMailbox(mailbox.id)
                      }}
                    >
                      Remove
                    </Button>
                  )}
                  <Button variant="outline" onClick={() => setEditing(true)}>
                    {mailbox ? 'Change' : 'Name a mailbox'}
                  </Button>
                </div>
              </HelpdeskSettingRow>
              <HelpdeskSettingRow
                label="Public help desk"
                description="A page with your published articles and a form for questions, for everybody who has its link."
              >
                <Switch
                  aria-label="Public help desk"
                  checked={desk?.isActive ?? false}
                  onCheckedChange={(isActive) => void openDesk(workspaceId, desk, isActive)}
                />
              </HelpdeskSettingRow>
              {desk?.isActive && address && (
                <div className="flex flex-wrap items-center gap-2 border-b py-3">
                  <code className="min-w-0 flex-1 truncate rounded-md bg-muted px-2 py-1 text-xs">
                    {address}
                  </code>
                  <Button variant="outline" size="sm" onClick={() => copyLink(address)}>
                    <Copy aria-hidden />
                    Copy link
                  </Button>
                  <Button
                    variant="ghost"
                    size="sm"
                    onClick={() => window.open(address, '_blank', 'noopener')}
                  >
                    <ExternalLink aria-hidden />
                    Open
                  </Button>
                </div>
              )}
              <HelpdeskSettingRow
                label="Ask customers how it was"
                description="One short question by mail, an hour after a ticket is solved."
              >
                <Switch
                  aria-label="Ask customers how it was"
                  checked={hasSurveys}
                  onCheckedChange={(next) => void switchSurveys(workspaceId, next)}
                />
              </HelpdeskSettingRow>
            </Card>
            {isEditing && (
              <MailboxDialog
                workspaceId={workspaceId}
                mailbox={mailbox}
                onClose={() => setEditing(false)}
              />
            )}
          </div>
        )
      }}
    </QueryView>
  )
}

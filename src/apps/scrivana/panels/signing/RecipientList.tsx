import { Pencil, Trash2, UsersRound } from 'lucide-react'
import { useState } from 'react'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useOpenDocument } from '../../frame/openDocument.ts'
import { RecipientBadge } from './RecipientChips.tsx'
import { RecipientForm } from './RecipientForm.tsx'
import { roleLabel } from './recipients.ts'
import { useDocumentRecipients } from './useDocumentRecipients.ts'

/** Who gets the document, to add, correct and remove. */
export function RecipientList() {
  const { document, canEdit } = useOpenDocument()
  const { recipients, query, addRecipient, updateRecipient, removeRecipient } =
    useDocumentRecipients(document.id)
  const [editedId, setEditedId] = useState<string>()
  const addresses = (exceptId?: string) =>
    recipients.filter(({ id }) => id !== exceptId).map(({ email }) => email.toLowerCase())
  return (
    <div className="flex flex-col gap-4">
      <QueryView query={query} failure="The recipients could not be loaded.">
        {() =>
          recipients.length === 0 ? (
            <EmptyHint
              icon={UsersRound}
              title="No recipients yet"
              hint="Add who signs this document, and who gets a copy."
            />
          ) : (
            <ul className="flex flex-col gap-1.5">
              {recipients.map((recipient) => {
                const { id, name, email, role } = recipient
                if (id === editedId) {
                  return (
                    <li key={id} className="rounded-lg border p-3">
                      <RecipientForm
                        entry={recipient}
                        taken={addresses(id)}
                        submitLabel="Save"
                        onCancel={() => setEditedId(undefined)}
                        onSubmit={async (next) => {
                          const { name: nextName, email: nextEmail, role: nextRole } = next
                          const values = { name: nextName, email: nextEmail, role: nextRole }
                          await updateRecipient(id, values)
                          setEditedId(undefined)
                          return true
                        }}
                      />
                    </li>
                  )
                }
                return (
                  <li key={id} className="flex items-center gap-2.5 rounded-lg border bg-card p-2">
                    <RecipientBadge {...recipient} />
                    <span className="min-w-0 flex-1">
                      <span className="block truncate font-medium">{name}</span>
                      <span
                        title={email}
                        className={`block truncate text-xs ${email ? 'text-muted-foreground' : 'text-warning'}`}
                      >
                        {email || 'No e-mail address yet'}
                      </span>
                      <span className="block text-muted-foreground text-xs">{roleLabel(role)}</span>
                    </span>
                    {canEdit && (
                      <>
                        <IconButton
                          icon={Pencil}
                          size="icon-sm"
                          label={`Edit ${name}`}
                          onClick={() => setEditedId(id)}
                        />
                        <IconButton
                          icon={Trash2}
                          size="icon-sm"
                          label={`Remove ${name}`}
                          className="-ml-2"
                          onClick={() => removeRecipient(recipient).catch(() => {})}
                        />
                      </>
                    )}
                  </li>
                )
              })}
            </ul>
          )
        }
      </QueryView>
      {canEdit && !editedId && (
        <section aria-label="Add recipient" className="border-t pt-3">
          <RecipientForm
            taken={addresses()}
            submitLabel="Add"
            onSubmit={async ({ name, email, role }) =>
              Boolean(await addRecipient(name, email, role))
            }
          />
        </section>
      )}
    </div>
  )
}

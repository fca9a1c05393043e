import { Plus, Users, X } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { localToday } from '#lib/day.ts'
import type { ConsentSigner } from '#lib/equity/board.ts'
import { sitsAndVotes } from '../board/boardRoles.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { useBoardSeats } from '../records/boardSeats.ts'

interface SignerListProps {
  signers: ConsentSigner[]
  onChange: (signers: ConsentSigner[]) => void
}

/** Who is asked to sign, and who has: that is for admins to record. */
export function SignerList({ signers, onChange }: SignerListProps) {
  const { companyId } = useEquity()
  const { seats } = useBoardSeats(companyId)
  const { currentWorkspace } = useWorkspace()
  const isAdmin = reaches(currentWorkspace?.role, 'admin')
  const missing = seats
    .filter((seat) => sitsAndVotes(seat, localToday()))
    .filter(({ director_name }) => !signers.some(({ name }) => name === director_name))
  const change = (position: number, values: Partial<ConsentSigner>) =>
    onChange(signers.map((signer, i) => (i === position ? { ...signer, ...values } : signer)))

  return (
    <fieldset className="col-span-2 flex flex-col gap-2">
      <legend className="mb-1.5 font-medium">Signers</legend>
      {signers.map((signer, position) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: signers have no id, and names change while they are typed.
        <div key={position} className="flex items-center gap-3">
          <Input
            aria-label="Name of the signer"
            value={signer.name}
            readOnly={!isAdmin && signer.signed_at !== null}
            onValueChange={(name) => change(position, { name })}
          />
          <Input
            type="email"
            aria-label={`E-mail address of ${signer.name || 'the signer'}`}
            placeholder="Signs by e-mail"
            value={signer.email ?? ''}
            readOnly={signer.signed_at !== null}
            onValueChange={(email) => change(position, { email: email.trim() || undefined })}
          />
          <Checkbox
            label="Signed"
            checked={signer.signed_at !== null}
            disabled={!isAdmin}
            onCheckedChange={(signed) =>
              change(position, { signed_at: signed ? new Date().toISOString() : null })
            }
          />
          <IconButton
            icon={X}
            label={`Remove ${signer.name || 'signer'}`}
            size="icon-sm"
            disabled={!isAdmin && signer.signed_at !== null}
            onClick={() => onChange(signers.filter((_, i) => i !== position))}
          />
        </div>
      ))}
      <div className="flex gap-2">
        <Button
          variant="outline"
          size="sm"
          onClick={() => onChange([...signers, { name: '', signed_at: null }])}
        >
          <Plus aria-hidden />
          Add signer
        </Button>
        {missing.length > 0 && (
          <Button
            variant="ghost"
            size="sm"
            onClick={() =>
              onChange([
                ...signers,
                ...missing.map(({ director_name: name, email }) => ({
                  name,
                  ...(email && { email }),
                  signed_at: null,
                })),
              ])
            }
          >
            <Users aria-hidden />
            Add the board
          </Button>
        )}
      </div>
    </fieldset>
  )
}

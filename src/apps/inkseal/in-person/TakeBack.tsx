import { Lock } from 'lucide-react'
import { useState } from 'react'
import { OutsideButton } from '#core/outside/OutsideButton.tsx'
import { OutsideForm, OutsideInput } from '#core/outside/OutsideForm.tsx'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { takeDeviceBack } from '#core/session/handedDevice.ts'

interface TakeBackProps {
  onBack: () => void
  onCancel: () => void
}

/** The way from the signers back into the app, where every other agreement can be read. */
export function TakeBack({ onBack, onCancel }: TakeBackProps) {
  const { user, signIn, signOut } = useAuth()
  const [password, setPassword] = useState('')
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<string>()
  const submit = async () => {
    setBusy(true)
    const { error } = await signIn(user?.email ?? '', password)
    setBusy(false)
    if (error) return setError(error.message)
    takeDeviceBack()
    onBack()
  }
  return (
    <OutsideForm
      icon={Lock}
      title="Back to the app"
      intro={`The password of ${user?.email} opens it.`}
      error={error}
      busy={busy}
      onSubmit={submit}
    >
      <div className="mt-6 flex w-full flex-col gap-3">
        <OutsideInput
          type="password"
          aria-label="Password"
          placeholder="Password"
          // No browser fills it in for whoever holds the device.
          autoComplete="new-password"
          autoFocus
          value={password}
          onChange={(event) => setPassword(event.target.value)}
        />
        <OutsideButton type="submit" busy={busy} disabled={!password}>
          Continue
        </OutsideButton>
        <OutsideButton variant="plain" disabled={busy} onClick={onCancel}>
          Cancel
        </OutsideButton>
        <OutsideButton
          variant="plain"
          disabled={busy}
          onClick={async () => {
            takeDeviceBack()
            await signOut()
          }}
        >
          Sign out
        </OutsideButton>
      </div>
    </OutsideForm>
  )
}

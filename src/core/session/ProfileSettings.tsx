import { useRef, useState } from 'react'
import { supabase } from '#core/data/client.ts'
import { messageOf } from '#core/data/errors.ts'
import { refreshTables } from '#core/data/queries.ts'
import { Avatar } from '#core/ui/Avatar.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { Input } from '#core/ui/Input.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useAuth } from './AuthProvider.tsx'
import { removeAvatar, uploadAvatar } from './avatarPicture.ts'
import { PasswordField } from './PasswordField.tsx'

/** Name, picture and password: how colleagues see somebody, in every workspace. */
export const ProfileSettings = () => (
  <div className="flex flex-col gap-8">
    <AvatarSetting />
    <NameForm />
    <PasswordForm />
  </div>
)

function AvatarSetting() {
  const { user, profile, updateProfile } = useAuth()
  const picker = useRef<HTMLInputElement>(null)
  const [isSaving, setSaving] = useState(false)
  const current = profile?.avatar_url

  const change = async (file: File | undefined) => {
    if (!user) return
    setSaving(true)
    try {
      await updateProfile({ avatar_url: file ? await uploadAvatar(user.id, file) : null })
      if (current) await removeAvatar(user.id, current)
      void refreshTables(['profiles'])
    } catch (error) {
      toast.error('Your picture was not changed.', { description: messageOf(error) })
    } finally {
      setSaving(false)
    }
  }

  return (
    <div className="flex items-center gap-4">
      <Avatar
        name={profile?.display_name || user?.email || ''}
        src={current}
        className="size-16 text-xl"
      />
      <input
        ref={picker}
        type="file"
        accept="image/png,image/jpeg,image/webp,image/gif"
        hidden
        onChange={(event) => {
          const [file] = event.target.files ?? []
          event.target.value = ''
          if (file) void change(file)
        }}
      />
      <Button variant="outline" busy={isSaving} onClick={() => picker.current?.click()}>
        {current ? 'Change picture' : 'Add a picture'}
      </Button>
      {current && !isSaving && (
        <Button variant="ghost" onClick={() => change(undefined)}>
          Remove
        </Button>
      )}
    </div>
  )
}

function NameForm() {
  const { user, profile, updateProfile } = useAuth()
  const stored = profile?.display_name ?? ''
  const [typed, setTyped] = useState<string>()
  const name = typed ?? stored

  const save = async () => {
    if (!name.trim()) return { name: 'Tell your colleagues what to call you.' }
    await updateProfile({ display_name: name.trim() })
    void refreshTables(['profiles'])
    setTyped(undefined)
    toast.success('Profile saved')
  }

  return (
    <Form aria-label="Your name" onSubmit={save} className="max-w-sm">
      <Field label="Name" name="name">
        <Input autoComplete="name" value={name} onValueChange={setTyped} />
      </Field>
      <Field label="E-mail">
        <Input value={user?.email ?? ''} readOnly className="text-muted-foreground" />
      </Field>
      <Button type="submit" disabled={name === stored} className="w-fit">
        Save
      </Button>
    </Form>
  )
}

function PasswordForm() {
  const [password, setPassword] = useState('')

  const save = async () => {
    const { error } = await supabase.auth.updateUser({ password })
    if (error) throw new Error(error.message)
    setPassword('')
    toast.success('Password changed')
  }

  return (
    <Form aria-label="Change your password" onSubmit={save} className="max-w-sm border-t pt-6">
      <PasswordField label="New password" isNew value={password} onChange={setPassword} />
      <Button type="submit" variant="outline" disabled={!password} className="w-fit">
        Change password
      </Button>
    </Form>
  )
}

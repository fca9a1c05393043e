import { useState } from 'react'
import { useNavigate } from 'react-router'
import { supabase } from '#core/data/client.ts'
import { Button } from '#core/ui/Button.tsx'
import { Form } from '#core/ui/Form.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useAuth } from './AuthProvider.tsx'
import { PasswordField } from './PasswordField.tsx'
import { SignInFrame } from './SignInFrame.tsx'

/** Where the link of the reset mail lands: it signs the user in, and this page asks for the new password. */
export default function ResetPasswordPage() {
  const { user, loading } = useAuth()
  const navigate = useNavigate()
  const [password, setPassword] = useState('')

  if (loading) return null
  if (!user) {
    return (
      <SignInFrame
        title="This link no longer works"
        description="Reset links can be used once and expire after a while. Ask for a new one."
      >
        <Button className="h-9 w-full" onClick={() => navigate('/auth?mode=forgot')}>
          Send a new link
        </Button>
      </SignInFrame>
    )
  }

  const save = async () => {
    const { error } = await supabase.auth.updateUser({ password })
    if (error) throw new Error(error.message)
    toast.success('Password changed')
    navigate('/', { replace: true })
  }

  return (
    <SignInFrame
      title="Choose a new password"
      description={`For ${user.email}. You stay signed in here.`}
    >
      <Form aria-label="Choose a new password" onSubmit={save}>
        <PasswordField
          label="New password"
          isNew
          autoFocus
          value={password}
          onChange={setPassword}
        />
        <Button type="submit" className="mt-1 h-9">
          Save password
        </Button>
      </Form>
    </SignInFrame>
  )
}

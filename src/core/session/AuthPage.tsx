import { type ReactNode, useState } from 'react'
import { Navigate, useSearchParams } from 'react-router'
import { supabase } from '#core/data/client.ts'
import { accountLine, productName } from '#core/start/product.tsx'
import { RouteLoader } from '#core/start/RouteLoader.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Notice, type Tone } from '#core/ui/Notice.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useInvitationBehind } from '#core/workspaces/invitations.ts'
import { JoinWorkspace } from '#core/workspaces/JoinWorkspace.tsx'
import { useSuperAdmin } from '#core/workspaces/suiteFlags.ts'
import { useAuth } from './AuthProvider.tsx'
import { PasswordField } from './PasswordField.tsx'
import { safeRedirect } from './redirect.ts'
import { resetNotice } from './resetNotice.ts'
import { SignInFrame } from './SignInFrame.tsx'

type Mode = 'signin' | 'signup' | 'forgot'

const headings = (): Record<Mode, [title: string, description: string]> => ({
  signin: ['Sign in', 'Welcome back. Everything is where you left it.'],
  signup: ['Create your account', accountLine()],
  forgot: [
    'Reset your password',
    "Enter your address and we'll send you a link to choose a new one.",
  ],
})

interface Invited {
  email: string
  place: string
  inviter_name: string
}

function invitedHeading(mode: Mode, { email, place, inviter_name }: Invited) {
  if (mode === 'forgot') return undefined
  const step = mode === 'signup' ? 'Create your account' : 'Sign in'
  return [`${inviter_name} invited you to ${place}`, `${step} with ${email} to join.`] as const
}

/** The first thing anyone sees. `home` is where people go who came for no page in particular. */
export default function AuthPage({ home = '/sharewick' }: { home?: string }) {
  const { user, loading, hasEnded, signIn, signUp } = useAuth()
  const { isRegistrationEnabled } = useSuperAdmin()
  const [query] = useSearchParams()
  const invitation = query.get('invitation')
  const { invitation: invited, isLoading: isReading } = useInvitationBehind(invitation)
  const [chosen, setMode] = useState(() =>
    (['signup', 'forgot'] as Mode[]).find((mode) => mode === query.get('mode')),
  )
  const isNewcomer = invited && !invited.has_account
  const mode = chosen ?? (isNewcomer ? 'signup' : 'signin')
  const [notice, setNotice] = useState<{ tone: Tone; text: string }>()
  const [typedEmail, setEmail] = useState<string>()
  const email = typedEmail ?? invited?.email ?? ''
  const [password, setPassword] = useState('')
  const [name, setName] = useState('')

  if (user && !loading) {
    const target = safeRedirect(query.get('redirect'), home)
    return invitation ? (
      <JoinWorkspace token={invitation} home={home} />
    ) : (
      <Navigate replace to={target} />
    )
  }

  if (isReading) return <RouteLoader />

  const show = (next: Mode) => {
    setNotice(undefined)
    setMode(next)
  }

  const submitSignIn = async () => {
    const { error } = await signIn(email.trim(), password)
    if (error) throw error
  }

  const submitSignUp = async () => {
    const { error } = await signUp(email.trim(), password, name.trim(), invitation)
    if (error) throw error
    const { data } = await supabase.auth.getSession()
    if (data.session) return
    show('signin')
    setNotice({
      tone: 'success',
      text: `We sent a link to ${email.trim()}. Open it to confirm your address, then sign in.`,
    })
  }

  const requestPasswordReset = async () => {
    setNotice(undefined)
    const redirectTo = `${location.origin}/reset-password`
    const { data, error } = await supabase.auth
      .resetPasswordForEmail(email.trim(), { redirectTo })
      .catch((cause) => {
        toast.error('Could not send reset email')
        throw cause instanceof Error && cause.message
          ? cause
          : new Error('Could not send reset email')
      })
    if (error) throw new Error(error.message)
    show('signin')
    setNotice(resetNotice(data))
  }

  const submit = { signin: submitSignIn, signup: submitSignUp, forgot: requestPasswordReset }[mode]
  const [title, description] = (invited && invitedHeading(mode, invited)) ?? headings()[mode]

  return (
    <SignInFrame title={title} description={description}>
      {invitation && !invited && (
        <Notice className="mb-5">
          You were invited to a workspace. Use the address that the invitation was sent to.
        </Notice>
      )}
      {hasEnded && !notice && mode === 'signin' && (
        <Notice className="mb-5">Your session has ended. Sign in to go on where you were.</Notice>
      )}
      {notice && (
        <Notice tone={notice.tone} className="mb-5 wrap-anywhere">
          {notice.text}
        </Notice>
      )}
      {/* Each form is one of its own, so that one's mistakes never show on another. */}
      <Form key={mode} aria-label={title} onSubmit={submit}>
        {mode === 'signup' && (
          <Field label="Name" name="name" optional>
            <Input
              className="h-9"
              autoComplete="name"
              autoFocus
              value={name}
              onValueChange={setName}
            />
          </Field>
        )}
        <Field label="E-mail" name="email">
          <Input
            className="h-9"
            type="email"
            autoComplete="username"
            required
            autoFocus={mode !== 'signup'}
            value={email}
            onValueChange={setEmail}
          />
        </Field>
        {mode !== 'forgot' && (
          <PasswordField
            label="Password"
            isNew={mode === 'signup'}
            value={password}
            onChange={setPassword}
          />
        )}
        <Button type="submit" className="mt-1 h-9">
          {{ signin: 'Sign in', signup: 'Create account', forgot: 'Send the link' }[mode]}
        </Button>
      </Form>

      <div className="mt-6 flex flex-col items-start gap-2 text-muted-foreground">
        {mode === 'signin' && (
          <>
            <Switch onClick={() => show('forgot')}>Forgot your password?</Switch>
            {isRegistrationEnabled || isNewcomer ? (
              <span>
                New to {productName()}?{' '}
                <Switch onClick={() => show('signup')}>Create an account</Switch>
              </span>
            ) : (
              <span>New accounts are closed at the moment. Ask your administrator for access.</span>
            )}
          </>
        )}
        {mode === 'signup' && (
          <span>
            Already have an account? <Switch onClick={() => show('signin')}>Sign in</Switch>
          </span>
        )}
        {mode === 'forgot' && <Switch onClick={() => show('signin')}>Back to sign in</Switch>}
      </div>
    </SignInFrame>
  )
}

function Switch({ onClick, children }: { onClick: () => void; children: ReactNode }) {
  return (
    <Button variant="link" className="inline h-auto p-0" onClick={onClick}>
      {children}
    </Button>
  )
}

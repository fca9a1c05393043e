import { useEffect } from 'react'
import { buttonClass } from '#core/ui/Button.tsx'
import { isOwnPage } from '#lib/ownPages.ts'
import { SignInFrame } from './SignInFrame.tsx'

/** Where the browser ends after somebody connected an account elsewhere: the app's own window goes on. */
export default function SignedInElsewhere() {
  const link = decodeURIComponent(location.hash.slice(1))
  // Anybody can write such an address.
  const leadsHome = !link.startsWith('http') && isOwnPage(link, [])
  useEffect(() => {
    if (leadsHome) location.assign(link)
  }, [leadsHome, link])
  if (!leadsHome) {
    return (
      <SignInFrame title="This sign-in is over" description="Go back to the app and begin again." />
    )
  }
  return (
    <SignInFrame title="The app goes on" description="You can close this page.">
      <a href={link} className={buttonClass()}>
        Open the app
      </a>
    </SignInFrame>
  )
}

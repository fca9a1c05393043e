import { createContext, use } from 'react'
import { writeDate, writeFigure } from '#core/ui/notation.ts'

const english = {
  review: {
    welcomeLabel: 'Hello',
    pleaseReview: 'Please read the document below, then sign it.',
    inPlaceOf: 'You sign in place of {name}, who is away.',
    reviewDocument: 'The document',
    recording:
      'While you are here, this page notes how long each sheet is in view and which fields you fill in. The sender can see it.',
    iHaveReviewed: 'I have read it',
    consent:
      'I agree to read and sign this agreement electronically. My electronic signature binds me like one on paper.',
  },
  signPhase: {
    placeSignature: 'Your signature',
    clickToResign: 'Press the signature to sign again',
    legalBinding: 'This signature is as binding as one on paper.',
    reviewAndConfirm: 'Continue',
  },
  confirmPhase: {
    confirmSignature: 'Ready to sign',
    legallySign: 'With the next step you sign this agreement. That can’t be undone.',
    document: 'Document',
    fieldsFilled: 'Fields filled',
    signature: 'Signature',
    confirmAndSign: 'Sign now',
  },
  declineDialog: {
    title: 'Decline to sign?',
    description: 'The sender of “{title}” gets your reason, and nobody can sign it any more.',
    reasonPlaceholder: 'Why don’t you want to sign?',
    declining: 'Declining…',
  },
  common: { decline: 'Decline', cancel: 'Cancel' },
}

interface SigningLocale {
  locale: string
  dir: 'ltr' | 'rtl'
  t: typeof english
  setLocale: (locale: string) => void
  formatDate: (time: string | number | Date) => string
  formatNumber: (value: number) => string
  formatRelativeTime: (time: string | number | Date) => string
}

const localDate = (time: string | number | Date) => writeDate(time)

const usual: SigningLocale = {
  locale: 'en',
  dir: 'ltr',
  t: english,
  setLocale: () => {},
  formatDate: localDate,
  formatNumber: (value) => writeFigure(value),
  formatRelativeTime: localDate,
}

export const SigningLocaleContext = createContext<SigningLocale>(usual)

/** The language of the signer's page, and its texts. */
export const useSigningLocale = (): SigningLocale => use(SigningLocaleContext)

/** What other apps may ask of the e-signature app. It works in every target, the app's own screens or not. */
export { useInksealBranding } from './branding/brandingConfig.ts'
export {
  agreementFileAddress,
  readAgreementFile,
  storeAgreementFile,
} from './records/agreementFile.ts'
export {
  type CreatedAgreement,
  createAgreement,
  type NewAgreement,
  type NewField,
  type NewSigner,
} from './records/createAgreement.ts'
export { discardDraft } from './records/discardDraft.ts'
export { documentStatusLook, signerStatusLook } from './records/looks.ts'
export { remindSigners } from './records/remindSigners.ts'
export { readSendResult, type SendResult, sendAgreement } from './records/sendAgreement.ts'
export { signingLink } from './records/signingLink.ts'

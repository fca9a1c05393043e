/** Asked before an applicant takes an application back. */
export const withdrawal = {
  title: 'Withdraw this application?',
  description: 'Nobody decides about it any more. You can submit it again later.',
  confirmLabel: 'Withdraw',
}

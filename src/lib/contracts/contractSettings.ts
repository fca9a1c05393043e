/** What a workspace's contract settings say until somebody chooses: "general.prefix" is `general.prefix` here. */
export const contractSettings = {
  general: { orgName: '', prefix: 'PAC', brandColor: '', showLogo: true },
  notif: {
    contractCreated: false,
    contractSigned: true,
    approvalRequired: true,
    obligationDue: true,
    contractExpiring: true,
    amendmentRequested: true,
    expirationWarningDays: '30',
    obligationReminderDays: '7',
    renewalReminderDays: '30',
    dailyDigest: false,
    weeklyReport: false,
  },
  perm: {
    requireApprovalForExecution: true,
    dualSignature: false,
    dualSignatureFrom: '100000',
    restrictTemplateEditing: false,
    // Nothing is ever taken out of the log unless somebody chose for how long it is kept.
    dataRetentionDays: '',
  },
}

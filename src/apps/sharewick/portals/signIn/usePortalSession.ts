import { useVisitSession, type VisitSession } from '#core/outside/useVisitSession.ts'

const functions = {
  requestCode: 'sharewick-portal-request-code',
  verifyCode: 'sharewick-portal-verify-code',
} as const

export const usePortalSession = (urlToken: string | undefined) =>
  useVisitSession(urlToken, functions)

export type PortalSessionAccess = VisitSession

import type { ContentfulStatusCode } from 'hono/utils/http-status'

/** What can go wrong with a stored object, under the codes that the client library knows. */
const faults = {
  AccessDenied: [403, 'You may not do this with these files.'],
  EntityTooLarge: [413, 'The object exceeded the maximum allowed size'],
  InvalidJWT: [403, 'Invalid or expired token'],
  InvalidKey: [400, "A file can't be stored under this name."],
  InvalidMimeType: [415, 'This bucket does not take files of this type.'],
  InvalidMetadata: [400, 'Files keep no metadata of their own here.'],
  InvalidRequest: [400, "The request can't be read."],
  KeyAlreadyExists: [409, 'The resource already exists'],
  LinkTooLong: [400, 'A signed link lasts seven days at most.'],
  NoSuchBucket: [404, 'Bucket not found'],
  NoSuchKey: [404, 'Object not found'],
  SignatureDoesNotMatch: [403, 'The signature does not fit this request.'],
} satisfies Record<string, [ContentfulStatusCode, string]>

export type FaultCode = keyof typeof faults

export class StorageFault extends Error {
  readonly code: FaultCode
  readonly status: ContentfulStatusCode

  constructor(code: FaultCode) {
    const [status, message] = faults[code]
    super(message)
    this.code = code
    this.status = status
  }
}

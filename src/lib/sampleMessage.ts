/** A message as webhooks send it, for whoever writes a receiver: with this secret, it has this signature. */
export const sampleMessage = {
  secret: 'example-secret',
  time: 1_767_225_600,
  body: '{"id":"0b7e8a52-2f6e-4c53-9d1e-3f5a6c1d2e4f","event":"test","data":{"test":true}}',
  signature: 't=1767225600,v1=549642083c94d1db29138d590abedc502308e74eaadaa83e1e6ca5975e3ff84b',
}

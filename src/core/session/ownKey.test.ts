// @vitest-environment jsdom
import { createClient } from '@supabase/supabase-js'
import { expect, it } from 'vitest'
import { connect, supabase } from '#core/data/client.ts'
import { deviceRecord } from '#core/data/deviceRecord.ts'
import { ownKey } from './userOnDevice.ts'

it('shows nobody what the person before them kept on this device', () => {
  connect(createClient('http://backend.test', 'key'))
  const { storageKey } = supabase.auth as unknown as { storageKey: string }
  const arrive = (id: string) => localStorage.setItem(storageKey, JSON.stringify({ user: { id } }))
  const texts = deviceRecord({ key: () => ownKey('texts'), read: (stored) => stored ?? 'none' })

  localStorage.setItem('texts', '"from before"')
  arrive('ann')
  expect(texts.get()).toBe('from before')
  texts.set('secret')
  arrive('bo')
  expect(texts.get()).toBe('none')
  texts.set('his')
  arrive('ann')
  expect(texts.get()).toBe('secret')
})

import { describe, expect, test } from 'vitest'
import { createRoutes, isOutsideAddress } from './routes.ts'

const product = { protocol: 'sharewick', initialRoute: '/sharewick' }
const routes = createRoutes(product)

test.each([
  ['sharewick://captable/grants?a=1#b', '/captable/grants?a=1#b'],
  ['sharewick://desktop/captable/grants', '/captable/grants'],
  ['sharewick://desktop', '/sharewick'],
  ['sharewick://', '/sharewick'],
  ['fiscora://captable', undefined],
  ['captable', undefined],
])('the link %s leads to %s', (link, route) => {
  expect(routes.getRouteFromProtocolUrl(link)).toBe(route)
})

test('a route is shown by the page scheme, or by the development server, and never elsewhere', () => {
  const development = createRoutes(product, 'http://localhost:8080')
  const route = '/captable?a=1#b'
  expect(routes.getInternalRouteUrl(route)).toBe('sharewick://desktop/captable?a=1#b')
  expect(development.getInternalRouteUrl(route)).toBe('http://localhost:8080/captable?a=1#b')
  expect(routes.getInternalRouteUrl('//evil.example/x')).toBe('sharewick://desktop/x')
  expect(development.getInternalRouteUrl('//evil.example/x')).toBe('http://localhost:8080/x')
})

describe('which addresses are the page itself', () => {
  test.each([
    ['sharewick://desktop/captable', true],
    ['sharewick://elsewhere/captable', false],
    ['https://desktop/captable', false],
    ['nonsense', false],
  ])('%s: %s', (url, isInternal) => {
    expect(routes.isInternalUrl(url)).toBe(isInternal)
  })
})

test('only web and mail addresses are handed to the system', () => {
  const addresses = [
    'https://example.com',
    'mailto:a@example.com',
    'file:///etc/passwd',
    'javascript:alert(1)',
    'ms-msdt:/id',
    'smb://host/share',
  ]
  expect(addresses.filter(isOutsideAddress)).toEqual([
    'https://example.com',
    'mailto:a@example.com',
  ])
})

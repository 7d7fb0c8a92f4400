/*
 * Runs the router against a fake browser history and checks that its page stack and the history
 * entries agree after its moves. `routerAt` holds the entries and the index of the present one;
 * its `go` lands in a microtask, so the tests await the moves before they compare. The clock never
 * fires, so each journey ends by the history's own answer.
 */
import { expect, test } from 'vitest'
import type { RouteHistory } from './history.ts'
import { alivePages } from './page-stack.ts'
import { createRouter } from './router.ts'

const TODAY = '/pages/training/index'
const TEAMS = '/pages/teams/index'
const PLANS = '/packages/plans/index'
const match = (id: number) => `/packages/matches/detail?id=${id}`

function routerAt(start: string) {
  const entries: { route: string; position?: number }[] = [{ route: start }]
  let at = 0
  let moved = () => {}
  const history: RouteHistory = {
    route: () => entries[at]?.route ?? '',
    position: () => entries[at]?.position,
    // Pushing drops the entries ahead of the present one, as a browser does: at index 0 of three
    // entries, the new one becomes the second and last.
    push: (route, position) => void entries.splice(++at, entries.length, { route, position }),
    replace: (route, position) => void entries.splice(at, 1, { route, position }),
    go: (steps) =>
      queueMicrotask(() => {
        at += steps
        moved()
      }),
    onMove(listener) {
      moved = listener
      return () => {}
    },
  }
  const router = createRouter({ history, clock: { after: () => () => {} } })
  return {
    router,
    async browserGoes(steps: number) {
      history.go(steps)
      await new Promise((resolve) => setTimeout(resolve))
    },
    expectStack(...routes: string[]) {
      expect(router.pages.value.stack.map(({ route }) => route)).toEqual(routes)
      expect(entries.slice(0, at + 1).map(({ route }) => route)).toEqual(routes)
    },
  }
}

test.each(['', '/pages/nothing/index', 'constructor'])('the address "%s" opens today’s training', (start) => {
  routerAt(start).expectStack(TODAY)
})

test('the history follows the stack through every move', async () => {
  const { router, expectStack } = routerAt(TODAY)
  await router.open(match(1))
  await router.open(match(2))
  await router.replace(PLANS)
  expectStack(TODAY, match(1), PLANS)
  await router.open(match(1))
  expectStack(TODAY, match(1))
  // Not awaited, so the next open changes the stack while the history is still travelling back;
  // both then settle on the same arrival.
  void router.open(TEAMS)
  await router.open(PLANS)
  expectStack(TEAMS, PLANS)
  await router.relaunch('/packages/teams/detail?id=7')
  await router.back()
  expectStack(TEAMS)
})

test('a tab page lives on behind other tabs, and ends with a relaunch', async () => {
  const { router } = routerAt(TODAY)
  const first = router.top.value
  await router.switchTab(TEAMS)
  await router.switchTab(TODAY)
  expect(router.top.value).toBe(first)
  await router.relaunch(TODAY)
  expect(alivePages(router.pages.value)).not.toContain(first)
})

test('a move of the browser waits for the guard, and is taken back when that refuses', async () => {
  const { router, browserGoes, expectStack } = routerAt(TODAY)
  let allowed = false
  router.guardBrowserMoves(async (move) => allowed && move())
  await router.open(match(1))
  const page = router.top.value
  // The browser has moved to the first entry by now. As the guard runs nothing, the stack is
  // unchanged, and the router pushes the second entry again.
  await browserGoes(-1)
  expectStack(TODAY, match(1))
  expect(router.top.value).toBe(page)

  allowed = true
  await browserGoes(-1)
  expectStack(TODAY)
  // Going back cut the page from the stack, so this forward entry is opened as a new page from its
  // route.
  await browserGoes(1)
  expectStack(TODAY, match(1))
})

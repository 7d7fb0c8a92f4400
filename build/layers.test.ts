/*
 * Tests the layer rules on made-up files, given as a map from path to source text, so nothing is
 * read from disk. Forbidden pairs must each give one fault, a tidy set none, and a chain of
 * imports must be followed to its end.
 */
import { expect, test } from 'vitest'
import { layerFaults } from './layers.ts'

const files = (texts: Record<string, string>) => new Map(Object.entries(texts))

// Targets are written as the importing file would write them and resolved against its folder. From
// `kit/text.ts`, `../pe/points/rules.ts` becomes `pe/points/rules.ts`, which is in `core`, and
// `kit` may lean on nothing but itself.
test.each([
  ['kit/text.ts', '../pe/points/rules.ts'],
  ['pe/points/rules.ts', '../../kit/ui/button.tsx'],
  ['pe/points/rules.ts', '../m/hub/records.ts'],
  ['pe/m/hub/link/probe.ts', '../../shell/errors.ts'],
  ['pe/m/shell/errors.ts', '../timing/clock.ts'],
  ['pe/m/timing/clock.ts', '../score-entry/keypad.tsx'],
  ['pe/m/recording/life.ts', '../score-page/opening.ts'],
  ['pe/m/pages/rollcall/main.tsx', '../class/state.ts'],
  ['pe/m/pages/rollcall/main.tsx', '../../../../training/main.tsx'],
  ['training/main.tsx', '../pe/m/hub/records.ts'],
  ['training/pages/field/today/page.tsx', '../../scores/batch.ts'],
  ['training/widgets/team/sheet.tsx', '../../pages/teams/list.tsx'],
  ['training/shell/app.tsx', '../pages/loaders.ts'],
  ['training/shell/app.tsx', '../desk/workspace.tsx'],
  ['pe/m/pages/class/main.tsx', '../../../../../stand-ins/start.ts'],
])('%s must not import %s', (file, target) => {
  // The target is not in the map: its path alone must be enough for a fault. The three forms, a
  // type import, a re-export and a dynamic import, are tried apart because the parser reports them
  // in separate lists.
  expect(layerFaults(files({ [file]: `import type { x } from '${target}'` }))).toHaveLength(1)
  expect(layerFaults(files({ [file]: `export * from '${target}'` }))).toHaveLength(1)
  expect(layerFaults(files({ [file]: `const x = () => import('${target}')` }))).toHaveLength(1)
})

test('lets every layer lean on itself and on what lies below', () => {
  const tidy = files({
    'pe/m/pages/rollcall/parts/row.tsx': `import '../state.ts'; import '../../../recording/life.ts'; import 'preact'`,
    'pe/m/recording/life.ts': `import '../shell/errors.ts'; import '../hub/records.ts'; import '../../../kit/ui/a.tsx'`,
    'training/main.tsx': `import './pages/loaders.ts'`,
    'training/pages/loaders.ts': `import('./field/today/page.tsx'); import('../desk/workspace.tsx')`,
    'training/pages/field/today/page.tsx': `import '../sessions.ts'; import '../../../page-kit/scope.ts'`,
    'pe/m/hub/records.ts': `import '../../points/rules.ts'`,
    'pe/points/rules.ts': `import '../team/rules.ts'; import '../../kit/text.ts'`,
  })
  // `preact` passes because specifiers that do not start with a dot are ignored.
  expect(layerFaults(tidy)).toEqual([])
})

// `timing` itself is allowed to the training application, so the fault can only come from
// following `panel.tsx` through `store.ts` to the hub.
test('keeps the hub away from the training application, however far it lies', () => {
  const texts = {
    'training/main.tsx': `import '../pe/m/timing/pure.ts'; import '../pe/m/timing/panel.tsx'`,
    'pe/m/timing/pure.ts': '',
    'pe/m/timing/panel.tsx': `import './store.ts'`,
    'pe/m/timing/store.ts': `import '../hub/records.ts'`,
  }
  // The import of `pure.ts`, from the same layer, must stay without a fault, and the sentence
  // names both the direct import and the hub file behind it.
  expect(layerFaults(files(texts))).toEqual([
    'training/main.tsx must not import pe/m/timing/panel.tsx, which leans on pe/m/hub/records.ts',
  ])
})

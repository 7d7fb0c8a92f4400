import { publish } from '../../kit/publish.ts'
import { autoGroups, GROUPS_KEY, groupOf, groupsFromLS, groupsToLS, groupTotals } from './boards/groups.ts'
import { periodRange } from './boards/periods.ts'
import { progressRank, rankRows, ruleBreakdown } from './boards/ranking.ts'
import {
  balanceOf,
  DEFAULT_SHOP,
  redeem,
  SHOP_KEY,
  SHOP_RULE_ID,
  shopFromLS,
  shopToLS,
} from './boards/shop.ts'
import { commitHubPoints } from './commit/commit.ts'
import { commitGroupUndo } from './commit/group-undo.ts'
import { persistRecord } from './database/persist.ts'
import { readRecords } from './database/read.ts'
import { uid } from './ids.ts'
import { addRecord, isFixedBatchRecord, MERGE_WINDOW_MS, undoRecord, undoStatus } from './ledger.ts'
import { LEVELS, levelOf } from './levels.ts'
import { applyRules, DEFAULT_RULES, positiveRules, RULES_KEY, rulesFromLS } from './rules.ts'

/** Class points as the teacher's computer keeps them. Phone pages import the few files that they need. */
export const PE_POINTS = publish('PE_POINTS', {
  RULES_KEY,
  GROUPS_KEY,
  SHOP_KEY,
  SHOP_RULE_ID,
  MERGE_WINDOW_MS,
  DEFAULT_RULES,
  DEFAULT_SHOP,
  LEVELS,
  applyRules,
  positiveRules,
  rulesFromLS,
  addRecord,
  isFixedBatchRecord,
  undoRecord,
  undoStatus,
  readRecords,
  persistRecord,
  levelOf,
  uid,
  rankRows,
  ruleBreakdown,
  periodRange,
  progressRank,
  groupsFromLS,
  groupsToLS,
  autoGroups,
  groupTotals,
  groupOf,
  shopFromLS,
  shopToLS,
  balanceOf,
  redeem,
  commitHubPoints,
  commitGroupUndo,
})

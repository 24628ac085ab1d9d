import { ViewType } from '@/shared/constants'
import { TOLD_TO_ALL, type View, type ViewRule, type ViewRuleGroup } from '@/shared/records'
import type { MigrationStep } from './migrationRegistry'

type Rules = Record<string, ViewRule>

const ordinaryRules: Rules = {
  template: { property: 'template', operation: 'neq', value: true },
  dailyDoc: { property: 'dailyDoc', operation: 'isNotSet', value: null },
  archived: { property: 'archived', operation: 'neq', value: true },
}

const archiveRules: Rules = { archived: { property: 'archived', operation: 'eq', value: true } }

/** Older views left out templates, daily pages and archived ones in several ways, of which one is understood today. */
export const migrateViewDefinitions: MigrationStep = (vaultId, context) =>
  rewriteViews(vaultId, context, () => ordinaryRules)

/** The archive shows what the other views leave out. */
export const migrateArchiveViewDefinitions: MigrationStep = (vaultId, context) =>
  rewriteViews(vaultId, context, ({ type }) => (type === ViewType.ARCHIVE ? archiveRules : {}))

async function rewriteViews(
  vaultId: string,
  { $deviceService }: Parameters<MigrationStep>[1],
  rulesOf: (view: View) => Rules,
): Promise<void> {
  const views = await $deviceService.Views.list(vaultId)
  const rewritten = views.map(view => ({
    id: view.id,
    definition: view.definition.map(item => (isGroup(item) ? rewriteGroup(item, rulesOf(view)) : item)),
  }))
  await $deviceService.Views.saveBulk(vaultId, rewritten, { clientId: TOLD_TO_ALL })
}

function rewriteGroup(group: ViewRuleGroup, rules: Rules): ViewRuleGroup {
  const definition = (group.definition ?? []).map(item => {
    if (isGroup(item)) return rewriteGroup(item, rules)
    return Object.hasOwn(rules, item.property) ? rules[item.property]! : item
  })
  return { ...group, definition }
}

function isGroup(item: ViewRule | ViewRuleGroup): item is ViewRuleGroup {
  return 'combine' in item
}

import type * as linear from '@/shared/linear'

interface References {
  state?: linear.LinearStateRecord
  priority?: linear.LinearPriorityRecord
  assignee?: linear.LinearUserRecord
  creator?: linear.LinearUserRecord
  project?: linear.LinearProjectRecord
  cycle?: linear.LinearCycleRecord
  labels: linear.LinearLabelRecord[]
}

/** An issue as screens show it: with the records that it refers to, as far as they are stored. */
export type DeserializedIssue = Omit<linear.LinearIssueRecord, keyof References> & References

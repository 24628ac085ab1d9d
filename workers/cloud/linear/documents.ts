const pageVariables = (filter: string) => `$first: Int, $after: String, $filter: ${filter}`
const pageArguments = 'first: $first, after: $after, filter: $filter'
const page = (fields: string) => `{ nodes { ${fields} } pageInfo { hasNextPage endCursor } }`

const account = 'id name avatarUrl displayName email'
const user = `${account} createdAt updatedAt`
const issue = `id identifier title priority labelIds url createdAt updatedAt archivedAt state { id type }
  assignee { ${user} } creator { ${user} } project { id } team { id } cycle { id }`
const wholeIssue = `${issue} description: descriptionState mdContent: description parent { id }`
const bot = 'botActor { name displayName: userDisplayName avatarUrl }'
const history = `id createdAt actor { ${user} } ${bot} fromTitle toTitle fromPriority toPriority fromEstimate toEstimate
  fromDueDate toDueDate updatedDescription archived fromState { name } toState { name }
  fromAssignee { name: displayName } toAssignee { name: displayName } fromProject { name } toProject { name }
  fromCycle { name number } toCycle { name number } fromParent { name: identifier } toParent { name: identifier }
  fromTeam { name } toTeam { name } addedLabels { name } removedLabels { name }`

/** Everything that Linear is asked. */
export const documents = {
  GetMyself: `query GetMyself { viewer { ${account} } }`,
  GetOrganization: 'query GetOrganization { organization { id name logoUrl gitBranchFormat } }',
  GetPriorities: 'query GetPriorities { priorities: issuePriorityValues { id: priority label } }',
  GetTeams: `query GetTeams(${pageVariables('TeamFilter')}) {
    teams(${pageArguments}) ${page('id name createdAt updatedAt')} }`,
  GetCycles: `query GetCycles(${pageVariables('CycleFilter')}) {
    cycles(${pageArguments}) ${page('id name number progress completedAt archivedAt endsAt startsAt createdAt updatedAt')} }`,
  GetProjects: `query GetProjects($teamId: String!, ${pageVariables('ProjectFilter')}) {
    team(id: $teamId) { projects(${pageArguments}) ${page('id name status { type } icon color url')} } }`,
  GetStates: `query GetStates(${pageVariables('WorkflowStateFilter')}) {
    workflowStates(${pageArguments}) ${page('id name color position type createdAt updatedAt')} }`,
  GetLabels: `query GetLabels(${pageVariables('IssueLabelFilter')}) {
    issueLabels(${pageArguments}) ${page('id name color isGroup team { id }')} }`,
  GetTeamMembers: `query GetTeamMembers($teamId: String!, ${pageVariables('UserFilter')}) {
    team(id: $teamId) { members(${pageArguments}) ${page(user)} } }`,
  GetIssues: `query GetIssues(${pageVariables('IssueFilter')}, $includeArchived: Boolean) {
    issues(${pageArguments}, includeArchived: $includeArchived, orderBy: createdAt)
      ${page(wholeIssue)} }`,
  GetIssueIds: `query GetIssueIds(${pageVariables('IssueFilter')}) {
    issues(${pageArguments}, includeArchived: true) ${page('id')} }`,
  GetIssue: `query GetIssue($id: String!) { issue(id: $id) { ${wholeIssue} } }`,
  SearchIssues: `query SearchIssues($term: String!, $filter: IssueFilter) {
    searchIssues(term: $term, filter: $filter) { nodes { ${issue} description metadata } } }`,
  GetCommentsAndHistory: `query GetCommentsAndHistory(
    $issueId: String!, $first: Int, $afterComment: String, $afterEntry: String) {
    issue(id: $issueId) {
      description
      comments(first: $first, after: $afterComment)
        ${page(`id createdAt body bodyData parent { id } user { ${user} } ${bot}`)}
      history(first: $first, after: $afterEntry) ${page(history)}
    } }`,
  UpdateIssue: `mutation UpdateIssue($id: String!, $input: IssueUpdateInput!) {
    issueUpdate(id: $id, input: $input) { success } }`,
}

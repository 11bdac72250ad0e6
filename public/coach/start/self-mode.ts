/**
 * The panel can also serve a self-serve trainee who edits his own plan and menu (`?self=1`). Until that mode
 * is here, he goes to his app, where his plan is.
 */
export const isSelfMode = (): boolean => new URLSearchParams(location.search).get('self') === '1'

export const initSelfMode = (): void => location.replace('/dashboard/')

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.my_trashed_forms() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(form_id), '{}') from public.inquira_trash where deleted_by = auth.uid()
$$;
set check_function_bodies = on;
-- End of the functions.

-- Whoever takes back step after step would delete a form that people have answered since. It goes by way of the trash.
alter policy remove on public.inquira_forms using (
  user_id = (select auth.uid()) and workspace_id = any ((select app.my_workspaces('editor'))::uuid[])
  and (version_id is null or id = any ((select app.my_trashed_forms())::uuid[])));

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.inquira_trashed(p_workspace_id uuid) returns uuid[] language sql stable set search_path = '' as $$
  select coalesce(array_agg(t.form_id), '{}') from public.inquira_trash t join public.inquira_forms f on f.id = t.form_id
  where f.workspace_id = p_workspace_id
$$;

select app.offer('public.inquira_trashed(uuid)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.inquira_trashed(p_workspace_id uuid) returns uuid[] language sql stable set search_path = '' as $$
  select coalesce(array_agg(t.form_id), '{}') from public.inquira_trash t join public.inquira_forms f on f.id = t.form_id
  where f.workspace_id = p_workspace_id
$$;

select app.offer('public.inquira_trashed(uuid)', 'authenticated');

create or replace function public.inquira_count_people(p_form_id uuid, p_question_id text) returns bigint
language sql stable set search_path = '' as $$
  select count(*) from public.inquira_responses where form_id = p_form_id and not partial and answers ? p_question_id
$$;

select app.offer('public.inquira_count_people(uuid,text)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.inquira_count_people(p_form_id uuid, p_question_id text) returns bigint
language sql stable set search_path = '' as $$
  select count(*) from public.inquira_responses where form_id = p_form_id and not partial and answers ? p_question_id
$$;

select app.offer('public.inquira_count_people(uuid,text)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.

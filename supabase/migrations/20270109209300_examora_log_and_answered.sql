-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function examora_log(uuid,text,text,bigint,integer);

create or replace function public.examora_log(
  p_workspace_id uuid, p_event text default null, p_search text default null, p_before bigint default null, p_most int default 100,
  p_kinds text[] default null
) returns setof public.history language sql stable set search_path = '' as $$
  select * from public.history where workspace_id = p_workspace_id and app = 'examora' and (p_event is null or event = p_event)
    and (p_kinds is null or record_table || ' ' || event = any (p_kinds))
    and (p_before is null or id < p_before) and (coalesce(p_search, '') = '' or record_title ilike '%' || p_search || '%' or actor_name ilike '%' || p_search || '%')
  order by id desc limit least(p_most, 1000)
$$;

select app.offer('public.examora_log(uuid,text,text,bigint,integer,text[])', 'authenticated');

create or replace function app.examora_is_blank(p_answer jsonb) returns boolean language sql immutable set search_path = '' as $$
  select p_answer is null or p_answer in ('null', '""', '[]', '{}') or coalesce(p_answer ->> 'text' = '', false) or jsonb_typeof(p_answer) = 'string' and trim(p_answer #>> '{}') = ''
$$;
set check_function_bodies = on;
-- End of the functions.

-- Chosen and written answers weren't counted as given.
select app.wake_work('examora-figures', now(), jsonb_build_object('assessment_id', assessment_id))
from (select distinct assessment_id from public.examora_question_figures) f;

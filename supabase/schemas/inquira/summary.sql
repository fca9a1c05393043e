-- What people answered to one question, counted version by version: options may have been renamed since, and the page knows
-- by their keys which are the same.
create or replace function public.inquira_count_answers(p_form_id uuid, p_question_id text)
returns jsonb language sql stable set search_path = '' as $$
  with given as materialized (
    select r.version_id, r.answers -> p_question_id as answer from public.inquira_responses r
    where r.form_id = p_form_id and not r.partial and r.answers ? p_question_id
  )
  -- One value, since of rows a reader gets a thousand at most, and sums would lack the rest.
  select coalesce(jsonb_agg(c), '[]') from (select g.version_id, p.part, p.value, count(*) from given g cross join lateral (
    select n::text as part, item #>> '{}' as value from jsonb_array_elements(case jsonb_typeof(answer) when 'array' then answer else '[]' end) with ordinality e (item, n)
    union all select key, e.value #>> '{}' from jsonb_each(case jsonb_typeof(answer) when 'object' then answer else '{}' end) e
    union all select null, left(answer #>> '{}', 2000) where jsonb_typeof(answer) not in ('array', 'object')
  ) p group by 1, 2, 3 order by 4 desc, 1, 2, 3 limit 100000) c
$$;
select app.offer('public.inquira_count_answers(uuid,text)', 'authenticated');

-- The latest that people wrote, where there is nothing to count. Few may have come to a question.
create or replace function public.inquira_latest_answers(p_form_id uuid, p_question_id text)
returns table (id uuid, version_id uuid, respondent text, answer jsonb) language sql stable set search_path = '' as $$
  select r.id, r.version_id, r.respondent, r.answers -> p_question_id from public.inquira_responses r
  where r.form_id = p_form_id and not r.partial and r.answers ? p_question_id order by r.submitted_at desc, r.id limit 8
$$;
select app.offer('public.inquira_latest_answers(uuid,text)', 'authenticated');

-- How many people wrote something, where there is nothing else to count.
create or replace function public.inquira_count_people(p_form_id uuid, p_question_id text) returns bigint
language sql stable set search_path = '' as $$
  select count(*) from public.inquira_responses where form_id = p_form_id and not partial and answers ? p_question_id
$$;
select app.offer('public.inquira_count_people(uuid,text)', 'authenticated');

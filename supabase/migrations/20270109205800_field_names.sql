-- Fields are called as people write them: "Straße", "Name des Mitarbeiters".
alter table public.patternly_variables_registry drop constraint patternly_variables_registry_key_check;
alter table public.patternly_variables_registry add constraint patternly_variables_registry_key_check
  check (key ~ '^[^\s!-,./:-@[-^`{-~]([^!-,./:-@[-^`{-~]*[^\s!-,./:-@[-^`{-~])?$' and length(key) <= 80);

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.patternly_keys(p_body jsonb) returns text[] language sql immutable set search_path = '' as $$
  with nodes as materialized (
    select node, n from jsonb_path_query(p_body,
      'strict $.** ? (@.type == "text" || @.type == "patternlyVariable" || @.type == "patternly_variable")') with ordinality e (node, n)
  ), found as (
    select n, 0 as m, node #>> '{attrs,key}' as key from nodes where node ->> 'type' <> 'text'
    union all
    select n, m, match[1] from nodes cross join lateral regexp_matches(node ->> 'text', '\{\{\s*([^\s!-,./:-@[-^`{-~]([^!-,./:-@[-^`{-~]*[^\s!-,./:-@[-^`{-~])?)\s*(?::[^{}]*)?\}\}', 'g') with ordinality r (match, m)
    where node ->> 'type' = 'text' and strpos(node ->> 'text', '{{') > 0
  )
  select coalesce(array_agg(key order by n, m), '{}') from (
    select distinct on (key) key, n, m from found where key <> '' order by key, n, m) k
$$;
set check_function_bodies = on;
-- End of the functions.

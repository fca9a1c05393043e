-- Fields are called as people write them: "Straße", "Name des Mitarbeiters".
alter table public.patternly_variables_registry drop constraint patternly_variables_registry_key_check;
alter table public.patternly_variables_registry add constraint patternly_variables_registry_key_check
  check (key ~ '^[^\s!-,./:-@[-^`{-~]([^!-,./:-@[-^`{-~]*[^\s!-,./:-@[-^`{-~])?$' and length(key) <= 80);

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.open_patternly_link(p_link_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  select app.patternly_facts(t) || jsonb_build_object('notation', w.notation, 'workspace', w.name,
    'currency', app.people_currency(w.id))
  from public.patternly_public_links l join public.patternly_templates t on t.id = l.template_id join public.workspaces w on w.id = l.workspace_id
  where l.id = p_link_id and l.is_active and coalesce(l.expires_at > now(), true) and coalesce(l.use_count < l.max_uses, true)
$$;

select app.offer('public.open_patternly_link(uuid)', 'service_role');

create or replace function public.withdraw_patternly_request(p_template_id uuid) returns void language plpgsql security definer set search_path = '' as $$
begin
  update public.patternly_publish_requests set status = 'withdrawn'
  where template_id = p_template_id and status = 'pending' and workspace_id = any (app.my_workspaces('admin'));
  if not found then raise exception 'Nothing of this template waits for the curators any more.' using errcode = 'PT409', detail = 'decided'; end if;
end $$;

select app.offer('public.withdraw_patternly_request(uuid)', 'authenticated');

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

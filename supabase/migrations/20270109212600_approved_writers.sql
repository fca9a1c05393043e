-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.patternly_read_text() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  new.title := trim(new.title);
  new.slug := coalesce(nullif(trim(new.slug), ''), nullif(trim(both '-' from regexp_replace(lower(new.title), '[^[:alnum:]]+', '-', 'g')), ''), 'template');
  if tg_op = 'UPDATE' then
    new.updated_at := now();
    if new.body_tiptap is not distinct from old.body_tiptap then return new; end if;
    new.revision := old.revision + 1;
    -- What was approved has been read by two. From there on only what is written anew needs somebody else's eyes, or two people
    -- who both wrote once could never approve anything again.
    if old.is_approved then new.writers := '{}'; end if;
  end if;
  new.variables_schema := jsonb_build_object('keys', app.patternly_keys(new.body_tiptap));
  new.clause_refs := array(
    select app.as_id(id #>> '{}') from (
      select id, min(n) as first from jsonb_path_query(new.body_tiptap, '$.content[*].attrs.clauseId') with ordinality e (id, n)
      group by id) c
    where app.as_id(id #>> '{}') is not null order by first);
  if auth.uid() is not null and auth.uid() <> all (new.writers) then new.writers := new.writers || auth.uid(); end if;
  return new;
end $$;

create or replace function app.patternly_follow_field() returns trigger language plpgsql security definer set search_path = '' as $$
declare v constant public.patternly_variables_registry := case tg_op when 'DELETE' then old else new end;
begin
  update public.patternly_templates t set revision = revision + 1,
    writers = case when is_approved then array[auth.uid()] when auth.uid() = any (writers) then writers else writers || auth.uid() end
  where workspace_id = v.workspace_id and (v.template_id is null or id = v.template_id) and variables_schema -> 'keys' ? v.key
    and (is_approved or exists (select from public.patternly_template_approvals where template_id = t.id and status in ('pending', 'waiting')));
  return null;
end $$;
set check_function_bodies = on;
-- End of the functions.

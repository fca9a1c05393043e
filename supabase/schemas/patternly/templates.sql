-- The keys of the fields in a text, each once, in the order in which they stand there.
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

-- What follows from a template's text, whoever wrote it.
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

create or replace function app.patternly_tell_of_template() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  -- Standard templates are nobody's, and have no history.
  if coalesce(new.workspace_id, old.workspace_id) is null then return null; end if;
  if tg_op = 'INSERT' then
    perform app.happened(new, 'created');
  elsif tg_op = 'DELETE' then
    if exists (select from public.workspaces where id = old.workspace_id) then perform app.happened(old, 'deleted'); end if;
  else
    if new.revision <> old.revision then
      perform app.happened(new, 'updated');
      -- Other words are another template than the one that people approved.
      perform app.lapse_approvals('patternly_template_approvals', new.id, old.revision);
    end if;
    perform app.happened(new, 'changed', p_details => app.changes(old, new, 'title', 'category_id', 'primary_language', 'is_personal'));
    -- Who notices late that a template tells of pay closes what was made of it until then as well.
    if new.is_personal and not old.is_personal then
      update public.patternly_generated_documents set is_personal = true where template_id = new.id and not is_personal;
      update public.patternly_bulk_runs set is_personal = true where template_id = new.id and not is_personal;
    end if;
  end if;
  return null;
end $$;

-- Stores a text that began from this revision, or gives the one that others stored since.
create or replace function public.save_patternly_text(p_template_id uuid, p_revision int, p_body jsonb)
returns table (is_saved boolean, revision int, body jsonb) language plpgsql set search_path = '' as $$
#variable_conflict use_column
declare v_revision int;
begin
  update public.patternly_templates set body_tiptap = p_body
  where id = p_template_id and revision = p_revision returning revision into v_revision;
  if found then
    return query select true, v_revision, null::jsonb;
    return;
  end if;
  return query select false, t.revision, t.body_tiptap from public.patternly_templates t
    -- The same revision again: the row is there to read and not to change.
    where t.id = p_template_id and t.revision <> p_revision;
  if not found then
    raise exception 'You can''t change this template, or it no longer exists.' using errcode = '42501';
  end if;
end $$;
select app.offer('public.save_patternly_text(uuid,int,jsonb)', 'authenticated');

-- The fields that stand in a text and that the workspace or the template itself has added, the template's own last.
create or replace function app.patternly_own_variables(p_template public.patternly_templates) returns jsonb
language sql stable security definer set search_path = '' as $$
  select coalesce(jsonb_agg(to_jsonb(v) - '{id,workspace_id,template_id,is_active,created_by,created_at}'::text[]
    order by template_id is not null, key), '[]')
  from public.patternly_variables_registry v
  where workspace_id = p_template.workspace_id and (template_id is null or template_id = p_template.id) and is_active
    and p_template.variables_schema -> 'keys' ? key
$$;

-- What a field says by itself stands in every document, like the text around it. So whoever changes that has written in the
-- templates with this field that people approved or are asked about.
create or replace function app.patternly_follow_field() returns trigger language plpgsql security definer set search_path = '' as $$
declare v constant public.patternly_variables_registry := case tg_op when 'DELETE' then old else new end;
begin
  update public.patternly_templates t set revision = revision + 1,
    writers = case when is_approved then array[auth.uid()] when auth.uid() = any (writers) then writers else writers || auth.uid() end
  where workspace_id = v.workspace_id and (v.template_id is null or id = v.template_id) and variables_schema -> 'keys' ? v.key
    and (is_approved or exists (select from public.patternly_template_approvals where template_id = t.id and status in ('pending', 'waiting')));
  return null;
end $$;

-- The text as it stands, under the next number.
create or replace function app.patternly_keep_version(p_template_id uuid, p_changelog text) returns public.patternly_template_versions
language plpgsql security definer set search_path = '' as $$
declare
  v public.patternly_templates;
  v_version public.patternly_template_versions;
begin
  update public.patternly_templates set version = version + 1 where id = p_template_id returning * into v;
  insert into public.patternly_template_versions
    (template_id, workspace_id, version, revision, title, body_tiptap, variables_schema, clause_refs, variables, changelog, created_by)
  values (v.id, v.workspace_id, v.version, v.revision, v.title, v.body_tiptap, v.variables_schema, v.clause_refs,
    app.patternly_own_variables(v), nullif(trim(p_changelog), ''), auth.uid())
  returning * into v_version;
  perform app.happened(v, 'version_saved', p_details => jsonb_strip_nulls(jsonb_build_object('version', v.version, 'message', v_version.changelog)));
  return v_version;
end $$;

create or replace function public.save_patternly_version(p_template_id uuid, p_changelog text default null) returns int
language plpgsql security definer set search_path = '' as $$
begin
  perform from public.patternly_templates where id = p_template_id and workspace_id = any (app.my_workspaces('editor')) for no key update;
  if not found then raise exception 'You can''t change this template, or it no longer exists.' using errcode = '42501'; end if;
  return (app.patternly_keep_version(p_template_id, p_changelog)).version;
end $$;
select app.offer('public.save_patternly_version(uuid,text)', 'authenticated');

-- What follows from a clause's text.
create or replace function app.patternly_read_clause() returns trigger language plpgsql set search_path = '' as $$
begin
  new.title := trim(new.title);
  new.slug := coalesce(nullif(trim(new.slug), ''), nullif(trim(both '-' from regexp_replace(lower(new.title), '[^[:alnum:]]+', '-', 'g')), ''), 'clause');
  if new.body_tiptap is not null then new.variables_used := app.patternly_keys(new.body_tiptap); end if;
  new.updated_at := now();
  return new;
end $$;

create or replace function app.patternly_tell_of_comment() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_template public.patternly_templates;
begin
  select * into v_template from public.patternly_templates where id = new.template_id;
  perform app.happened(v_template, 'commented', array(
    select v_template.created_by
    union select user_id from public.patternly_comments where template_id = new.template_id and section_id is not distinct from new.section_id
    union select unnest(app.people_named(v_template.workspace_id, new.content))), jsonb_build_object(
    'notice', format('A comment on “%s”', v_template.title), 'message', left(new.content, 500)));
  return null;
end $$;

-- A month is as far back as anybody looks.
create or replace function app.patternly_forget_sessions() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  delete from public.patternly_session_events where template_id in (select template_id from added) and created_at < now() - interval '30 days';
  return null;
end $$;

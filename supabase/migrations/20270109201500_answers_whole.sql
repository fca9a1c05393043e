-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function inquira_count_answers(uuid,text);

create or replace function app.inquira_hand_on(p_workspace_id uuid, p_author_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare v_next constant uuid := app.first_here(p_workspace_id, variadic array(
  select user_id from public.inquira_members
  where workspace_id = p_workspace_id and owner_id = p_author_id and role = 'editor' order by created_at, id));
begin
  delete from public.inquira_members where workspace_id = p_workspace_id and p_author_id in (owner_id, user_id);
  if v_next is null or v_next = p_author_id then return; end if;
  update public.inquira_forms set user_id = v_next where workspace_id = p_workspace_id and user_id = p_author_id;
  update public.inquira_trash set deleted_by = v_next
  where deleted_by = p_author_id and form_id in (select id from public.inquira_forms where workspace_id = p_workspace_id and user_id = v_next);
end $$;

create or replace function app.inquira_pass_on() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'DELETE' or new.role = 'guest' then perform app.inquira_hand_on(old.workspace_id, old.user_id); end if;
  return null;
end $$;

create or replace function app.inquira_see_off() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.inquira_hand_on(workspace_id, old.id) from (select distinct workspace_id from public.inquira_forms where user_id = old.id) w;
  return old;
end $$;

create or replace function app.inquira_is_open(p_form public.inquira_forms) returns boolean
language sql stable security definer set search_path = '' as $$
  -- Without an author, nobody could read what comes in.
  select p_form.status = 'published' and p_form.user_id is not null and not exists (select from public.inquira_trash where form_id = p_form.id)
    and coalesce((p_form.settings ->> 'closesOn')::date >= app.workspace_day(p_form.workspace_id), true)
    and coalesce((p_form.settings ->> 'mostResponses')::int > (
      select count(*) from public.inquira_responses where form_id = p_form.id and not partial), true)
$$;

create or replace function public.inquira_publish(p_form_id uuid) returns public.inquira_forms
language plpgsql security definer set search_path = '' as $$
declare
  v_form public.inquira_forms := app.inquira_form(p_form_id);
  v_last public.inquira_versions;
  v_snapshot jsonb;
  v_twice text;
begin
  if exists (select from public.inquira_trash where form_id = p_form_id) then
    raise exception 'This form is in the trash. Restore it first.' using errcode = 'PT409';
  elsif not exists (
    select from jsonb_array_elements(v_form.questions) q where q ->> 'type' <> all ('{welcome,thankyou,statement,section}'))
  then
    raise exception 'Add a question first.' using errcode = 'PT422';
  end if;
  -- Answers hold the option's words: of two that are called the same, nobody could tell which was chosen.
  select coalesce(nullif(q ->> 'title', ''), 'Untitled') into v_twice from jsonb_array_elements(v_form.questions) q
  where (select count(*) > count(distinct o) from jsonb_array_elements_text(app.list(q -> 'options')) o) limit 1;
  if v_twice is not null then
    raise exception 'Two options of “%” are called the same. Name one of them anew.', left(v_twice, 100) using errcode = 'PT422';
  end if;
  v_snapshot := jsonb_build_object('title', v_form.title, 'description', v_form.description, 'questions', v_form.questions, 'theme', v_form.theme,
    'logic_rules', v_form.logic_rules, 'settings', v_form.settings, 'language', v_form.language,
    'languages', (
      select coalesce(jsonb_agg(jsonb_build_object('code', language_code, 'name', language_name, 'nativeName', native_name) order by created_at, id), '[]')
      from public.inquira_form_languages where form_id = p_form_id and is_active),
    'translations', (
      select coalesce(jsonb_object_agg(language_code, texts), '{}') from (
        select language_code, jsonb_object_agg(string_key, string_value) as texts from public.inquira_translations t
        where form_id = p_form_id and string_value <> ''
          and exists (select from public.inquira_form_languages l where l.form_id = t.form_id and l.language_code = t.language_code and is_active)
        group by language_code) l));
  select * into v_last from public.inquira_versions where form_id = p_form_id order by version_number desc limit 1;
  if v_last.form_snapshot is distinct from v_snapshot then
    insert into public.inquira_versions (form_id, version_number, form_snapshot, created_by)
    values (p_form_id, coalesce(v_last.version_number, 0) + 1, v_snapshot, auth.uid()) returning * into v_last;
  end if;
  update public.inquira_forms set status = 'published', published_at = now(), closed_at = null, version_id = v_last.id,
    slug = coalesce(slug, concat_ws('-', nullif(trim('-' from left(regexp_replace(lower(title), '[^a-z0-9]+', '-', 'g'), 40)), ''),
      left(replace(gen_random_uuid()::text, '-', ''), 10)))
  where id = p_form_id returning * into v_form;
  perform app.happened(v_form, 'published', '{}', jsonb_build_object('version', v_last.version_number));
  perform app.inquira_tell('form.published', v_form);
  return v_form;
end $$;

select app.offer('public.inquira_publish(uuid)', 'authenticated');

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
set check_function_bodies = on;
-- End of the functions.

create trigger pass_on_forms before delete on auth.users for each row execute function app.inquira_see_off();

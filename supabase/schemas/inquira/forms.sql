-- Forms, and what becomes of them. Visitors see the version that was published last, or the one that they began.

-- Whose a form is, and whether it is open, no page writes by itself.
create or replace function app.inquira_guard_form() returns trigger language plpgsql set search_path = '' as $$
begin
  if tg_op = 'INSERT' then
    new.user_id := auth.uid();
    new.status := 'draft';
    new.slug := null;
    new.published_at := null;
    new.closed_at := null;
    new.version_id := null;
  elsif (new.user_id, new.status, new.slug, new.published_at, new.closed_at, new.version_id)
    is distinct from (old.user_id, old.status, old.slug, old.published_at, old.closed_at, old.version_id)
  then
    raise exception 'A form is published and closed by its own commands.' using errcode = '42501';
  end if;
  return new;
end $$;

-- Publishes a form as it stands. What people answered before stays with the questions that they were given.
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
  elsif v_form.status = 'published' and exists (select from public.inquira_tests where form_id = p_form_id and status = 'running') then
    raise exception 'A test gives visitors the versions that it compares. Pause or end it first, or nobody would see your changes.' using errcode = 'PT409';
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
      -- What a form is written in by now may have been a further language before.
      from public.inquira_form_languages where form_id = p_form_id and is_active and language_code <> v_form.language),
    'translations', (
      select coalesce(jsonb_object_agg(language_code, texts), '{}') from (
        select language_code, jsonb_object_agg(string_key, string_value) as texts from public.inquira_translations t
        where form_id = p_form_id and string_value <> '' and language_code <> v_form.language
          and exists (select from public.inquira_form_languages l where l.form_id = t.form_id and l.language_code = t.language_code and is_active)
        group by language_code) l));
  select * into v_last from public.inquira_versions where form_id = p_form_id order by version_number desc limit 1;
  if v_last.form_snapshot is distinct from v_snapshot then
    if v_last.id is not null then perform app.inquira_reword_rules(p_form_id, v_last.form_snapshot -> 'questions', v_form.questions); end if;
    insert into public.inquira_versions (form_id, version_number, form_snapshot, created_by)
    values (p_form_id, coalesce(v_last.version_number, 0) + 1, v_snapshot, auth.uid()) returning * into v_last;
  end if;
  -- Opened again, it has all its places again.
  if v_form.status = 'closed' then delete from app.inquira_expired where form_id = p_form_id; end if;
  update public.inquira_forms set status = 'published', published_at = now(), closed_at = null, version_id = v_last.id,
    slug = coalesce(slug, concat_ws('-', nullif(trim('-' from left(regexp_replace(lower(title), '[^a-z0-9]+', '-', 'g'), 40)), ''),
      left(replace(gen_random_uuid()::text, '-', ''), 10)))
  where id = p_form_id returning * into v_form;
  perform app.happened(v_form, 'published', '{}', jsonb_build_object('version', v_last.version_number));
  perform app.inquira_tell('form.published', v_form);
  return v_form;
end $$;
select app.offer('public.inquira_publish(uuid)', 'authenticated');

create or replace function public.inquira_close(p_form_id uuid) returns public.inquira_forms
language plpgsql security definer set search_path = '' as $$
declare v_form public.inquira_forms := app.inquira_form(p_form_id);
begin
  if v_form.status <> 'published' then return v_form; end if;
  update public.inquira_forms set status = 'closed', closed_at = now() where id = p_form_id returning * into v_form;
  perform app.happened(v_form, 'closed');
  perform app.inquira_tell('form.closed', v_form);
  return v_form;
end $$;
select app.offer('public.inquira_close(uuid)', 'authenticated');

-- How often each form was seen and answered, and how many answers have been deleted for their age.
create or replace function public.inquira_counts(p_workspace_id uuid)
returns table (form_id uuid, views bigint, responses bigint, partials bigint, expired bigint) language sql stable set search_path = '' as $$
  select f.id, coalesce(v.views, 0), coalesce(r.responses, 0), coalesce(r.partials, 0),
    coalesce(e.answers, 0)
  from public.inquira_forms f
  left join app.inquira_expired e on e.form_id = f.id
  left join (select v.form_id, sum(v.views)::bigint as views from public.inquira_form_views v group by 1) v on v.form_id = f.id
  left join (
    select r.form_id, count(*) filter (where not r.partial) as responses, count(*) filter (where r.partial) as partials
    from public.inquira_responses r where r.workspace_id = p_workspace_id group by 1) r on r.form_id = f.id
  where f.workspace_id = p_workspace_id
$$;
select app.offer('public.inquira_counts(uuid)', 'authenticated');

-- The same by the days of the last month, for all of the caller's forms together.
create or replace function public.inquira_days(p_workspace_id uuid)
returns table (day date, views bigint, responses bigint) language sql stable set search_path = '' as $$
  select d::date, coalesce(v.views, 0), coalesce(r.count, 0)
  from (select app.workspace_day(p_workspace_id) as today) t
  cross join generate_series(today - 29, today, interval '1 day') d
  left join (
    select v.day, sum(v.views)::bigint as views from public.inquira_form_views v
    where v.form_id in (select id from public.inquira_forms where workspace_id = p_workspace_id) group by 1) v on v.day = d::date
  left join (
    select (submitted_at at time zone (select app.workspace_zone(p_workspace_id)))::date as day, count(*) from public.inquira_responses
    where workspace_id = p_workspace_id and not partial and submitted_at > now() - interval '31 days' group by 1) r on r.day = d::date
  order by 1
$$;
select app.offer('public.inquira_days(uuid)', 'authenticated');

-- Forms that are in somebody's trash, of those that the caller may read.
create or replace function public.inquira_trashed(p_workspace_id uuid) returns uuid[] language sql stable set search_path = '' as $$
  select coalesce(array_agg(t.form_id), '{}') from public.inquira_trash t join public.inquira_forms f on f.id = t.form_id
  where f.workspace_id = p_workspace_id
$$;
select app.offer('public.inquira_trashed(uuid)', 'authenticated');

-- What the caller's own forms are offered in besides the language that they are written in. Which texts are translated is
-- compared with the questions as they stand: words of a deleted one count for nothing.
create or replace function public.inquira_languages(p_workspace_id uuid)
returns table (form_id uuid, language_code text, is_active boolean, string_keys text[], changed_at timestamptz)
language sql stable set search_path = '' as $$
  select l.form_id, l.language_code, l.is_active, coalesce(t.string_keys, '{}'), t.changed_at
  from public.inquira_forms f join public.inquira_form_languages l on l.form_id = f.id
  left join lateral (
    select array_agg(string_key) filter (where trim(string_value) <> '') as string_keys, max(updated_at) as changed_at
    from public.inquira_translations where form_id = l.form_id and language_code = l.language_code) t on true
  where f.workspace_id = p_workspace_id and f.user_id = auth.uid() and l.language_code <> f.language
  order by l.form_id, l.language_code
$$;
select app.offer('public.inquira_languages(uuid)', 'authenticated');

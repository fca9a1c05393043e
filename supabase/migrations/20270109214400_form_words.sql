-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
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
      from public.inquira_form_languages where form_id = p_form_id and is_active),
    'translations', (
      select coalesce(jsonb_object_agg(language_code, texts), '{}') from (
        select language_code, jsonb_object_agg(string_key, string_value) as texts from public.inquira_translations t
        where form_id = p_form_id and string_value <> ''
          and exists (select from public.inquira_form_languages l where l.form_id = t.form_id and l.language_code = t.language_code and is_active)
        group by language_code) l));
  select * into v_last from public.inquira_versions where form_id = p_form_id order by version_number desc limit 1;
  if v_last.form_snapshot is distinct from v_snapshot then
    if v_last.id is not null then perform app.inquira_reword_rules(p_form_id, v_last.form_snapshot -> 'questions', v_form.questions); end if;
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

create or replace function app.inquira_reword_rules(p_form_id uuid, p_before jsonb, p_after jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_renamed constant jsonb := (
    select jsonb_agg(jsonb_build_object('place', format('"field": %s, "value": ', to_jsonb('custom_fields.' || (b ->> 'id'))),
      'former', to_jsonb(o.words)::text, 'own', to_jsonb(n.words)::text, 'mark', format('"renamed %s %s"', b ->> 'id', o.place)))
    from jsonb_array_elements(p_before) b join jsonb_array_elements(p_after) a on a ->> 'id' = b ->> 'id'
    cross join lateral jsonb_array_elements_text(app.list(b -> 'options')) with ordinality o (words, place)
    join lateral jsonb_array_elements_text(app.list(a -> 'options')) with ordinality n (words, place)
      on coalesce(b -> 'optionKeys' ->> (o.place::int - 1), o.words) = coalesce(a -> 'optionKeys' ->> (n.place::int - 1), n.words)
    where o.words <> n.words);
  v jsonb;
begin
  if v_renamed is null then return; end if;
  -- In two steps: one option may have got the words that another one had.
  for v in select r || jsonb_build_object('from', r ->> 'former', 'to', r ->> 'mark') from jsonb_array_elements(v_renamed) r
    union all select r || jsonb_build_object('from', r ->> 'mark', 'to', r ->> 'own') from jsonb_array_elements(v_renamed) r
  loop
    update public.rules set
      filter = replace(filter::text, (v ->> 'place') || (v ->> 'from'), (v ->> 'place') || (v ->> 'to'))::jsonb,
      steps = replace(steps::text, (v ->> 'place') || (v ->> 'from'), (v ->> 'place') || (v ->> 'to'))::jsonb
    where app = 'inquira' and scope_id = p_form_id and strpos(filter::text || steps::text, (v ->> 'place') || (v ->> 'from')) > 0;
  end loop;
end $$;

create or replace function app.inquira_act(p_record_id uuid, p_action text, p_settings jsonb, p_details jsonb) returns void
language plpgsql set search_path = '' as $$
declare
  v public.inquira_responses;
  v_title text;
  v_known jsonb;
  v_project_id uuid;
begin
  select * into v from public.inquira_responses where id = p_record_id;
  select title into v_title from public.inquira_forms where id = v.form_id;
  v_known := jsonb_build_object('form_name', v_title, 'name', nullif(v.respondent, '—'), 'email', v.email);
  case p_action
    when 'send_email' then
      v_known := v_known || jsonb_build_object('name', app.harmless(v.respondent), 'email', '');
      perform app.inquira_write(v, app.filled(p_settings ->> 'subject', v_known), app.filled(p_settings ->> 'message', v_known));
    when 'notify_team' then
      perform app.notify(v, 'rule', array(
        select auth.uid() union select user_id from public.inquira_members where workspace_id = v.workspace_id and owner_id = auth.uid()),
        jsonb_build_object('notice', app.filled(p_settings ->> 'message', v_known)));
    when 'create_task' then
      select id into v_project_id from public.workstep_projects where workspace_id = v.workspace_id and status = 'active' order by updated_at desc, id limit 1;
      if v_project_id is null then raise exception 'Workstep has no project yet that the task could go to.'; end if;
      insert into public.workstep_tasks (workspace_id, project_id, title, due_date, assignee_id, position)
      values (v.workspace_id, v_project_id, left(app.filled(p_settings ->> 'title', v_known), 1000),
        app.workspace_day(v.workspace_id) + app.whole(p_settings ->> 'days'), auth.uid(), extract(epoch from now()));
    when 'add_contact' then
      if v.email is null then raise exception 'This answer names no email address.'; end if;
      insert into public.dealwright_contacts (workspace_id, name, email, phone, company)
      select v.workspace_id, left(coalesce(nullif(v.respondent, '—'), v.email), 200), v.email,
        coalesce((
          select left(concat_ws(' ', p ->> 'countryCode', p ->> 'number'), 200)
          from jsonb_each(v.answers) a cross join lateral (select case when a.value ? 'countryCode' then a.value else a.value -> 'phone' end as p) n
          where jsonb_typeof(a.value) = 'object' and trim(p ->> 'number') <> '' limit 1), ''),
        coalesce((select left(a.value ->> 'company', 300) from jsonb_each(v.answers) a where jsonb_typeof(a.value) = 'object' and a.value ? 'company' limit 1), '')
      where not exists (
        select from public.dealwright_contacts where workspace_id = v.workspace_id and deleted_at is null and lower(email) = lower(v.email));
    else raise exception 'Nobody knows the action “%” here.', p_action;
  end case;
end $$;
set check_function_bodies = on;
-- End of the functions.

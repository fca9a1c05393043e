-- What an author's workflows do with an answer. Each runs with the rights of whoever wrote it.

-- Words that somebody typed into a form, for a letter that goes out again: short, and without an address to press. Anybody
-- could have their advertisement sent to anybody otherwise.
create or replace function app.harmless(p_text text) returns text language sql immutable set search_path = '' as $$
  select left(trim(regexp_replace(regexp_replace(p_text, '\S*(://|www\.|\w\.[[:alpha:]]{2,})\S*', '…', 'gi'), '\s+', ' ', 'g')), 80)
$$;

-- Conditions name an option by its words. Once these are published anew, the workflows of the form still mean the same option.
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

-- Has a letter written to whoever answered. The server counts it, and sends it when it may go out.
create or replace function app.inquira_write(p_response public.inquira_responses, p_subject text, p_text text) returns void
language plpgsql security definer set search_path = '' as $$
declare v_form constant public.inquira_forms := (select f from public.inquira_forms f where id = p_response.form_id);
begin
  if not app.is_address(coalesce(p_response.email, '')) then raise exception 'This answer names no email address.'; end if;
  perform public.schedule_work('inquira-letter', jsonb_build_object('workspace_id', p_response.workspace_id, 'form_id', p_response.form_id,
    'to', p_response.email, 'subject', left(p_subject, 200), 'text', left(p_text, 5000), 'form_name', v_form.title, 'lane', p_response.form_id));
end $$;

create or replace function app.inquira_act(p_record_id uuid, p_action text, p_settings jsonb, p_details jsonb) returns void
language plpgsql set search_path = '' as $$
declare
  v public.inquira_responses;
  v_title text;
  v_known jsonb;
  v_project_id uuid;
  v_phone text;
  v_company text;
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
      insert into public.workstep_tasks (workspace_id, project_id, title, description, due_date, assignee_id, position)
      values (v.workspace_id, v_project_id, left(app.filled(p_settings ->> 'title', v_known), 1000), p_settings ->> 'description',
        app.workspace_day(v.workspace_id) + app.whole(p_settings ->> 'days'), auth.uid(), extract(epoch from now()));
    when 'add_contact' then
      if v.email is null then raise exception 'This answer names no email address.'; end if;
      select
        coalesce((
          select left(concat_ws(' ', p ->> 'countryCode', p ->> 'number'), 200)
          from jsonb_each(v.answers) a cross join lateral (select case when a.value ? 'countryCode' then a.value else a.value -> 'phone' end as p) n
          where jsonb_typeof(a.value) = 'object' and trim(p ->> 'number') <> '' limit 1), ''),
        coalesce((select left(a.value ->> 'company', 300) from jsonb_each(v.answers) a where jsonb_typeof(a.value) = 'object' and a.value ? 'company' limit 1), '')
      into v_phone, v_company;
      -- Whoever answers again says more of themselves, and nothing that is known is written over.
      update public.dealwright_contacts set phone = case phone when '' then v_phone else phone end, company = case company when '' then v_company else company end
      where workspace_id = v.workspace_id and deleted_at is null and lower(email) = lower(v.email)
        and (phone = '' and v_phone <> '' or company = '' and v_company <> '');
      insert into public.dealwright_contacts (workspace_id, name, email, phone, company)
      select v.workspace_id, left(coalesce(nullif(v.respondent, '—'), v.email), 200), v.email, v_phone, v_company
      where not exists (
        select from public.dealwright_contacts where workspace_id = v.workspace_id and deleted_at is null and lower(email) = lower(v.email));
    else raise exception 'Nobody knows the action “%” here.', p_action;
  end case;
end $$;

-- Does the same to one answer when somebody presses a button, with their own rights. Says whether it made something: a contact
-- may be there already.
create or replace function public.inquira_do(p_response_id uuid, p_action text, p_settings jsonb default '{}') returns boolean
language plpgsql set search_path = '' as $$
declare v_is_known boolean;
begin
  if p_action <> all ('{create_task,add_contact}') or not exists (select from public.inquira_responses where id = p_response_id) then
    raise exception 'This answer is no longer here.' using errcode = 'PT404';
  end if;
  v_is_known := p_action = 'add_contact' and exists (
    select from public.dealwright_contacts c join public.inquira_responses r on r.workspace_id = c.workspace_id and lower(r.email) = lower(c.email)
    where r.id = p_response_id and c.deleted_at is null);
  perform app.inquira_act(p_response_id, p_action, p_settings, '{}');
  return not v_is_known;
end $$;
select app.offer('public.inquira_do(uuid,text,jsonb)', 'authenticated');

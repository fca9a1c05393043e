-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function inquira_do(uuid,text,jsonb);

create or replace function app.inquira_forget_answers() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  delete from public.history h using gone g where h.record_id = g.id and h.record_table = 'inquira_responses';
  return null;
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
set check_function_bodies = on;
-- End of the functions.

create trigger forget_answers after delete on public.inquira_responses referencing old table as gone
  for each statement execute function app.inquira_forget_answers();
-- Those who were deleted before.
delete from public.history where record_table = 'inquira_responses' and is_gone;

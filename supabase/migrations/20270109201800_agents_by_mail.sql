-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.assistra_receive(p_ticket public.assistra_tickets, p_mail jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_id uuid;
  v_contact public.assistra_contacts;
  v_is_agents constant boolean := coalesce((p_mail ->> 'is_agents')::boolean, false);
begin
  -- Their entry may have been deleted. Whoever writes again can be answered again.
  if p_ticket.contact_id is null and not v_is_agents and p_mail ->> 'email' ~ '^[^\s@,;<>]+@[^\s@,;<>]+$' and length(p_mail ->> 'email') <= 320 then
    p_ticket.contact_id := app.assistra_contact(p_ticket.workspace_id, jsonb_build_object('email', p_mail -> 'email', 'name', p_mail -> 'name'));
    update public.assistra_tickets set contact_id = p_ticket.contact_id where id = p_ticket.id;
  end if;
  select * into v_contact from public.assistra_contacts where id = p_ticket.contact_id;
  -- What is answered did arrive.
  update public.assistra_messages set delivery = 'sent', delivery_error = null
  where letter_id = app.as_id(p_mail ->> 'letter_id') and delivery = 'uncertain';
  insert into public.assistra_messages (workspace_id, ticket_id, body, earlier, sender_type, is_internal, sender_name, sender_email, copied, is_automatic, mail_id, mail_digest)
  values (p_ticket.workspace_id, p_ticket.id, left(coalesce(nullif(trim(p_mail ->> 'text', E' \r\n\t'), ''), '(no text)'), 100000),
    left(nullif(p_mail ->> 'earlier', ''), 100000), case when v_is_agents then 'agent' else 'customer' end, v_is_agents,
    -- Where a mail names nobody but its address, we know them better.
    left(coalesce(nullif(nullif(p_mail ->> 'name', ''), p_mail ->> 'email'), case when lower(p_mail ->> 'email') is distinct from lower(v_contact.email) then p_mail ->> 'email' end, v_contact.name), 280)
      || case when v_is_agents then ' (by mail)' else '' end,
    left(coalesce(p_mail ->> 'email', v_contact.email), 320), app.assistra_texts(p_mail -> 'copied'),
    coalesce((p_mail ->> 'is_automatic')::boolean, false), left(nullif(p_mail ->> 'mail_id', ''), 500), p_mail ->> 'digest')
  on conflict (workspace_id, mail_id, mail_digest) where mail_id is not null do nothing returning id into v_id;
  insert into public.assistra_attachments (workspace_id, message_id, file_name, file_size, file_key)
  select p_ticket.workspace_id, v_id, left(f ->> 'name', 500), (f ->> 'size')::bigint, f ->> 'key'
  from jsonb_array_elements(app.list(p_mail -> 'files')) f
  where v_id is not null and not (
    -- The picture of a signature comes with every mail, and is shown with the first one. Its key ends with what it holds.
    coalesce((f ->> 'is_within_text')::boolean, false) and exists (
      select from public.assistra_attachments a join public.assistra_messages m on m.id = a.message_id
      where m.ticket_id = p_ticket.id and m.id <> v_id and lower(m.sender_email) = lower(p_mail ->> 'email')
        and right(a.file_key, 32) = right(f ->> 'key', 32)));
end $$;

create or replace function public.assistra_take_mail(p_mailbox_id uuid, p_validity text, p_uid bigint, p_mail jsonb default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_mailbox public.assistra_mailboxes;
  v_ticket public.assistra_tickets;
  v_email constant text := lower(p_mail ->> 'email');
  v record;
begin
  select * into v_mailbox from public.assistra_mailboxes where id = p_mailbox_id for update;
  if v_mailbox.id is null or v_mailbox.validity = p_validity and v_mailbox.last_uid >= p_uid then return; end if;
  update public.assistra_mailboxes set validity = p_validity, last_uid = p_uid where id = p_mailbox_id;
  if p_mail is null or exists (
    select from public.assistra_messages
    where workspace_id = v_mailbox.workspace_id and mail_id = p_mail ->> 'mail_id' and mail_digest is not distinct from p_mail ->> 'digest') then return; end if;
  select * into v_ticket from public.assistra_tickets
  where id = app.assistra_ticket_of(app.as_id(p_mail ->> 'letter_id')) and workspace_id = v_mailbox.workspace_id;
  if v_ticket.id is null then
    -- "I forgot to say …", or somebody in copy who answers to all. A mail's id proves something only for who wrote or got
    -- it. An agent who answers from their own mail program leaves a note: the customer has that mail, and what it says of
    -- its sender is no proof of what we answered.
    select t as ticket, a.id is not null as is_agents into v
    from public.assistra_messages m join public.assistra_tickets t on t.id = m.ticket_id
    left join auth.users a on a.id = any (app.assistra_agents(v_mailbox.workspace_id)) and lower(a.email) = v_email
      and v_email not in (select lower(who) from unnest(m.copied || m.sender_email) who)
    where m.workspace_id = v_mailbox.workspace_id and m.mail_id = any (app.assistra_texts(p_mail -> 'answered'))
      and (a.id is not null or v_email in (select lower(who) from unnest(m.copied || m.sender_email) who))
    order by a.id is not null, m.created_at desc limit 1;
    if found then
      v_ticket := v.ticket;
      p_mail := p_mail || jsonb_build_object('is_agents', v.is_agents);
    end if;
  end if;
  if v_ticket.id is null then
    v_ticket := app.assistra_open_ticket(v_mailbox.workspace_id, jsonb_build_object(
      'subject', p_mail -> 'subject', 'description', p_mail -> 'text', 'channel', 'email', 'is_automatic', p_mail -> 'is_automatic',
      'contact', jsonb_build_object('email', p_mail -> 'email', 'name', p_mail -> 'name')));
  end if;
  perform app.assistra_receive(v_ticket, p_mail);
end $$;

select app.offer('public.assistra_take_mail(uuid,text,bigint,jsonb)', 'service_role');

create or replace function app.tell_given() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_new constant jsonb := to_jsonb(new);
  v_was constant text := case when tg_op = 'UPDATE' then to_jsonb(old) ->> 'status' end;
  v_reviewer constant text := case when tg_op = 'UPDATE' then to_jsonb(old) ->> 'reviewer_id' end;
begin
  if new.status = tg_argv[0] and v_was is distinct from new.status then
    perform app.tell_person(new.workspace_id, array_remove(array[app.account_of(new.employee_id)], auth.uid()), tg_argv[1], v_new ->> tg_argv[2], tg_argv[3]);
  end if;
  if v_new ->> 'reviewer_id' is distinct from v_reviewer and new.status <> tg_argv[0] then
    perform app.tell_person(new.workspace_id, array_remove(array[app.account_of((v_new ->> 'reviewer_id')::uuid)], auth.uid()), 'A review is yours to write',
      (select first_name || ' ' || last_name from public.crewden_employees where id = new.employee_id), tg_argv[3]);
  end if;
  return null;
end $$;

create or replace function app.guard_review() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if auth.uid() is null or new.workspace_id = any (app.my_hr_workspaces()) and coalesce(new.employee_id <> all (app.my_judged_people()), true) then
    return new;
  elsif tg_op = 'UPDATE' then
    if (new.employee_id, new.reviewer_id) is distinct from (old.employee_id, old.reviewer_id) then
      raise exception 'HR says who writes a review, and about whom.' using errcode = '42501';
    end if;
  elsif not exists (select from public.crewden_employees where id = new.employee_id and manager_id = any (app.my_people())) then
    raise exception 'You review people who report to you, and whom HR asks you to.' using errcode = '42501';
  end if;
  return new;
end $$;

create or replace function public.crewden_write_letter(p_template_id uuid, p_employee_id uuid) returns public.crewden_letters
language plpgsql set search_path = '' as $$
declare
  t public.crewden_document_templates;
  v public.crewden_letters;
  v_text text;
  v_fact record;
begin
  update public.crewden_document_templates set usage_count = usage_count + 1 where id = p_template_id returning * into t;
  if t.id is null then raise exception 'This template no longer exists.' using errcode = 'PT404'; end if;
  v_text := t.content;
  for v_fact in select key, value from jsonb_each_text(app.letter_facts(p_employee_id, t.workspace_id)) loop
    v_text := replace(v_text, '{{' || v_fact.key || '}}', v_fact.value);
  end loop;
  insert into public.crewden_letters (workspace_id, employee_id, title, content, issued_date, letter_type)
  values (t.workspace_id, p_employee_id, t.name, v_text, app.people_day(t.workspace_id), case when t.category = any ('{offer,warning}') then t.category else 'other' end)
  returning * into v;
  return v;
end $$;

select app.offer('public.crewden_write_letter(uuid,uuid)', 'authenticated');

create or replace function app.letter_facts(p_employee_id uuid, p_workspace_id uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_strip_nulls(jsonb_build_object(
    'employee_name', e.first_name || ' ' || e.last_name, 'first_name', e.first_name, 'last_name', e.last_name, 'email', e.email,
    'job_title', e.job_title, 'department', d.name, 'manager_name', m.first_name || ' ' || m.last_name,
    'start_date', to_char(e.hire_date, 'FMDD FMMonth YYYY'), 'hire_date', to_char(e.hire_date, 'FMDD FMMonth YYYY'),
    'last_day', to_char(e.termination_date, 'FMDD FMMonth YYYY'), 'today', to_char(app.people_day(w.id), 'FMDD FMMonth YYYY'),
    'company_name', w.name, 'salary', case when e.workspace_id = any (app.my_pay_workspaces('payroll.view')) then app.salary_text(e) end))
  from public.crewden_employees e join public.workspaces w on w.id = e.workspace_id
  left join public.crewden_departments d on d.id = e.department_id left join public.crewden_employees m on m.id = e.manager_id
  where e.id = p_employee_id and e.workspace_id = p_workspace_id and p_workspace_id = any (app.my_hr_workspaces())
$$;

create or replace function app.heraldo_settle_refunds(p_event public.heraldo_events) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_own uuid[];
  v_refund public.heraldo_events;
  v_bought public.heraldo_events;
  v_left numeric;
begin
  -- Two at once must not take back the same purchase.
  perform pg_advisory_xact_lock(hashtext('refund ' || p_event.workspace_id || p_event.email));
  v_own := array(
    select id from public.heraldo_events where workspace_id = p_event.workspace_id and currency = p_event.currency and subscriber_id = p_event.subscriber_id
    union
    select id from public.heraldo_events where workspace_id = p_event.workspace_id and currency = p_event.currency and subscriber_id is null and email = p_event.email);
  update public.heraldo_events set refunded = 0 where id = any (v_own) and refunded > 0;
  for v_refund in select * from public.heraldo_events where id = any (v_own) and amount < 0 order by occurred_at, id loop
    v_left := -v_refund.amount;
    for v_bought in
      select * from public.heraldo_events
      where id = any (v_own) and amount > refunded and occurred_at <= v_refund.occurred_at + interval '1 day'
        and (v_refund.campaign_id is null or campaign_id = v_refund.campaign_id)
      order by amount - refunded = v_left desc, amount - refunded >= v_left desc, occurred_at <= v_refund.occurred_at desc, occurred_at desc, id
    loop
      exit when v_left = 0;
      update public.heraldo_events set refunded = refunded + least(v_left, v_bought.amount - v_bought.refunded) where id = v_bought.id;
      v_left := v_left - least(v_left, v_bought.amount - v_bought.refunded);
    end loop;
  end loop;
end $$;
set check_function_bodies = on;
-- End of the functions.

drop trigger tell_given on public.crewden_reviews;
create trigger tell_given after insert or update of status, reviewer_id on public.crewden_reviews for each row
  execute function app.tell_given('submitted', 'You have a review to read', 'review_period', 'reviews/reviews');
create trigger guard_review before insert or update on public.crewden_reviews for each row execute function app.guard_review();

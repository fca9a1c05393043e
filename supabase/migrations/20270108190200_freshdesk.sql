-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.assistra_write(
  p_ticket public.assistra_tickets, p_about text, p_text text, p_from_name text, p_is_automatic boolean, p_link text default null
) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  v_to constant text := (select email from public.assistra_contacts where id = p_ticket.contact_id);
  v_mailbox constant text := (select address from public.assistra_mailboxes where workspace_id = p_ticket.workspace_id);
  v_link text := p_link;
  v_html text;
  v_plain text;
  v_fields jsonb;
begin
  if v_to is null then return null; end if;
  -- Whoever wrote to us first may be answered, however many they are: they, and not whom the ticket names since.
  perform public.count_letter(v_to, auth.uid(), p_ticket.workspace_id, p_about, case when exists (
    select from public.assistra_messages where ticket_id = p_ticket.id and mail_id is not null and lower(sender_email) = lower(v_to)) then 100000 end);

  if v_mailbox is null and v_link is null then
    v_link := app.assistra_link(p_ticket, 'ticket');
    p_text := p_text || E'\n\nTo answer, open:';
  end if;
  -- Many programs make no link of an address by themselves. What rules send repeats the words of strangers.
  select string_agg(case when part[1] is not null then '<br>' when part[3] !~ '\S' then part[3]
      when part[2] is null or p_is_automatic then format('{{l%s}}', n) else format('<a href="{{l%1$s}}">{{l%1$s}}</a>', n) end, '' order by n),
    string_agg(case when part[1] is not null then E'\n' when part[3] !~ '\S' then part[3] else format('{{l%s}}', n) end, '' order by n),
    jsonb_object_agg('l' || n, coalesce(part[2], part[3], ''))
  into v_html, v_plain, v_fields
  from regexp_matches(p_text, '(\r?\n)|(https?://[^\s<>"]*[^\s<>".,;:!?)\]])|((?:(?!https?://[^\s<>"]*[^\s<>".,;:!?)\]])[^\r\n])+)', 'g')
    with ordinality p (part, n);
  if v_link is not null then
    v_html := v_html || format('<br><a href="{{suite_url}}/support/%1$s">{{suite_url}}/support/%1$s</a>', v_link);
    v_plain := v_plain || E'\n{{suite_url}}/support/' || v_link;
  end if;
  return app.send_letter('assistra', p_ticket.workspace_id, v_to, jsonb_build_object(
    'from_name', p_from_name, 'from_email', v_mailbox, 'is_automatic', p_is_automatic,
    'subject', '{{subject}}',
    'html', '<body><div dir="auto" style="font-family:Arial,sans-serif;font-size:14px;line-height:21px">' || v_html || '</div></body>',
    'plain', v_plain,
    'fields', v_fields || jsonb_build_object('subject', format('Re: %s [#%s]', regexp_replace(p_ticket.subject, '^(re:\s*)+', '', 'i'), p_ticket.ticket_number))
  ), (select mail_id from public.assistra_messages where ticket_id = p_ticket.id and mail_id is not null order by created_at desc limit 1));
end $$;

create or replace function app.assistra_told(p_events jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_message public.assistra_messages;
  v_ticket public.assistra_tickets;
begin
  for v in select e ->> 'event' as event, (e ->> 'id')::uuid as id, e from jsonb_array_elements(p_events) e loop
    select * into v_ticket from public.assistra_tickets where id = app.assistra_ticket_of(v.id);
    continue when v_ticket.id is null;
    if v.event = 'replied' then
      perform app.assistra_receive(v_ticket, v.e || jsonb_build_object('letter_id', v.id, 'mail_id', v.e -> 'message_id', 'email', v.e -> 'from'));
    elsif v.event in ('sent', 'held', 'failed', 'uncertain', 'dropped', 'bounced') then
      update public.assistra_messages set delivery = v.event, delivery_error = left(v.e ->> 'error', 1000)
      where letter_id = v.id returning * into v_message;
      if v_message.id is not null and v.event in ('failed', 'uncertain', 'dropped', 'bounced') then
        perform app.assistra_tell(v_ticket, case when v_message.sender_id = any (app.assistra_agents(v_ticket.workspace_id))
            then array[v_message.sender_id] else app.assistra_responsible(v_ticket) end, 'failed',
          format(case v.event when 'uncertain' then 'An answer in #%s may not have arrived' else 'An answer in #%s did not arrive' end, v_ticket.ticket_number),
          v.e ->> 'error');
      end if;
    end if;
  end loop;
end $$;

create or replace function app.assistra_receive(p_ticket public.assistra_tickets, p_mail jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_id uuid;
  v_contact public.assistra_contacts;
begin
  -- Their entry may have been deleted. Whoever writes again can be answered again.
  if p_ticket.contact_id is null and p_mail ->> 'email' ~ '^[^\s@,;<>]+@[^\s@,;<>]+$' and length(p_mail ->> 'email') <= 320 then
    p_ticket.contact_id := app.assistra_contact(p_ticket.workspace_id, jsonb_build_object('email', p_mail -> 'email', 'name', p_mail -> 'name'));
    update public.assistra_tickets set contact_id = p_ticket.contact_id where id = p_ticket.id;
  end if;
  select * into v_contact from public.assistra_contacts where id = p_ticket.contact_id;
  -- What is answered did arrive.
  update public.assistra_messages set delivery = 'sent', delivery_error = null
  where letter_id = app.as_id(p_mail ->> 'letter_id') and delivery = 'uncertain';
  insert into public.assistra_messages (workspace_id, ticket_id, body, earlier, sender_type, sender_name, sender_email, is_automatic, mail_id, mail_digest)
  values (p_ticket.workspace_id, p_ticket.id, left(coalesce(nullif(trim(p_mail ->> 'text', E' \r\n\t'), ''), '(no text)'), 100000),
    left(nullif(p_mail ->> 'earlier', ''), 100000), 'customer',
    -- Where a mail names nobody but its address, we know them better.
    left(coalesce(nullif(nullif(p_mail ->> 'name', ''), p_mail ->> 'email'), case when lower(p_mail ->> 'email') is distinct from lower(v_contact.email) then p_mail ->> 'email' end, v_contact.name), 300),
    left(coalesce(p_mail ->> 'email', v_contact.email), 320),
    coalesce((p_mail ->> 'is_automatic')::boolean, false), left(nullif(p_mail ->> 'mail_id', ''), 500), p_mail ->> 'digest')
  on conflict (workspace_id, mail_id, mail_digest) where mail_id is not null do nothing returning id into v_id;
  insert into public.assistra_attachments (workspace_id, message_id, file_name, file_size, file_key)
  select p_ticket.workspace_id, v_id, left(f ->> 'name', 500), (f ->> 'size')::bigint, f ->> 'key'
  from jsonb_array_elements(app.list(p_mail -> 'files')) f where v_id is not null;
end $$;

create or replace function app.assistra_tell(p_ticket public.assistra_tickets, p_users uuid[], p_type text, p_title text, p_body text default null)
returns void language sql security definer set search_path = '' as $$
  insert into public.assistra_notifications (workspace_id, user_id, type, title, body, link)
  select p_ticket.workspace_id, m.user_id, p_type, left(p_title, 500), left(p_body, 500), p_ticket.id::text
  from public.workspace_members m
  where m.workspace_id = p_ticket.workspace_id and m.user_id = any (p_users) and m.user_id is distinct from auth.uid() and m.role <> 'guest'
$$;

create or replace function public.assistra_pass() returns void
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_ticket public.assistra_tickets;
  v_letter uuid;
begin
  for v in
    with missed as (
      select id, coalesce(first_response_at is null and first_response_missed_at is null and first_response_due <= now(), false) as is_first
      from public.assistra_tickets
      where paused_at is null and (
        first_response_at is null and first_response_missed_at is null and first_response_due <= now()
        or resolution_missed_at is null and resolution_due <= now())
      order by id limit 300 for update skip locked
    )
    update public.assistra_tickets t set
      first_response_missed_at = case when is_first then now() else first_response_missed_at end,
      resolution_missed_at = case when resolution_missed_at is null and resolution_due <= now() then now() else resolution_missed_at end
    from missed where t.id = missed.id returning t.id, is_first
  loop
    select * into v_ticket from public.assistra_tickets where id = v.id;
    perform app.assistra_log(v_ticket, case when v.is_first then 'first_response_missed' else 'resolution_missed' end);
    perform app.assistra_tell(v_ticket, app.assistra_responsible(v_ticket), 'deadline_missed', format('#%s waits too long', v_ticket.ticket_number), v_ticket.subject);
    perform app.assistra_start_rules(v_ticket, 'deadline_missed');
  end loop;

  for v in
    select * from public.assistra_scheduled_messages where status = 'pending' and coalesce(retry_at, scheduled_for) <= now()
    order by coalesce(retry_at, scheduled_for) limit 300 for update skip locked
  loop
    begin
      if v.sender_id is null or v.sender_id <> all (app.assistra_agents(v.workspace_id)) then
        raise exception 'Whoever wrote this may not answer customers any more.' using errcode = '42501';
      end if;
      insert into public.assistra_messages (workspace_id, ticket_id, body, sender_id, sender_name, sender_email, is_internal)
      values (v.workspace_id, v.ticket_id, v.body, v.sender_id, v.sender_name, v.sender_email, v.is_internal);
      update public.assistra_scheduled_messages set status = 'sent', error = null where id = v.id;
    exception
      when sqlstate 'PT429' then
        update public.assistra_scheduled_messages set retry_at = now() + interval '1 hour', error = sqlerrm where id = v.id;
      when others then
        update public.assistra_scheduled_messages set status = 'failed', error = sqlerrm where id = v.id;
        select * into v_ticket from public.assistra_tickets where id = v.ticket_id;
        perform app.assistra_tell(v_ticket, app.assistra_responsible(v_ticket) || v.sender_id, 'failed',
          format('A scheduled answer in #%s was not sent', v_ticket.ticket_number), sqlerrm);
    end;
  end loop;

  -- What was solved a month ago is over: it leaves everybody's list. An answer opens it again.
  update public.assistra_tickets set status = 'closed' where id in (
    select id from public.assistra_tickets where status = 'resolved' and resolved_at <= now() - interval '30 days'
    order by resolved_at limit 300 for update skip locked);

  for v_ticket in select * from public.assistra_tickets where survey_due_at <= now() order by survey_due_at limit 100 for update skip locked loop
    begin
      v_letter := app.assistra_write(v_ticket, 'survey ' || v_ticket.id,
        format(E'How content are you with our help on “%s”?\n\nOne press is enough:', v_ticket.subject),
        (select name from public.workspaces where id = v_ticket.workspace_id), true, app.assistra_link(v_ticket, 'survey'));
      insert into public.assistra_csat_surveys (workspace_id, ticket_id, contact_name, letter_id)
      select v_ticket.workspace_id, v_ticket.id, (select name from public.assistra_contacts where id = v_ticket.contact_id), v_letter
      where v_letter is not null on conflict (ticket_id) do nothing;
      update public.assistra_tickets set survey_due_at = null where id = v_ticket.id;
    exception when others then
      -- Nobody waits for a survey.
      update public.assistra_tickets set survey_due_at = case when sqlstate = 'PT429' then now() + interval '1 hour' end where id = v_ticket.id;
    end;
  end loop;

  for v in
    select w.id, w.news, w.ticket_id, u.email, m.user_id is not null as is_member
    from public.assistra_ticket_watchers w join auth.users u on u.id = w.user_id
    left join public.workspace_members m on m.user_id = w.user_id and m.workspace_id = w.workspace_id and m.role <> 'guest'
    where mail_due_at <= now() order by mail_due_at limit 100 for update of w skip locked
  loop
    begin
      select * into v_ticket from public.assistra_tickets where id = v.ticket_id;
      if v.is_member then
        -- What was written stays here: a mail could be passed on.
        perform app.send_letter('assistra', v_ticket.workspace_id, v.email, jsonb_build_object(
          'is_automatic', true, 'subject', '{{subject}}',
          'fields', jsonb_build_object('subject', format('#%s %s', v_ticket.ticket_number, v_ticket.subject)),
          'html', format('<body><p>There is news in ticket #%s, which you watch (%s).</p><p><a href="{{suite_url}}/assistra/tickets/%s">Open the ticket</a></p></body>',
            v_ticket.ticket_number, v.news, v.ticket_id)));
      end if;
      update public.assistra_ticket_watchers set news = 0, mail_due_at = null where id = v.id;
    exception when others then
      update public.assistra_ticket_watchers set mail_due_at = now() + interval '1 hour' where id = v.id;
    end;
  end loop;

  delete from public.assistra_notifications where id in (
    select id from public.assistra_notifications where created_at < now() - interval '90 days' limit 1000);
  perform app.wake_work('assistra-pass', (
    select case when min(at) is not null then greatest(min(at), now() + interval '10 seconds') end from (
      select min(first_response_due) as at from public.assistra_tickets
      where first_response_at is null and first_response_missed_at is null and paused_at is null
      union all select min(resolution_due) from public.assistra_tickets where resolution_missed_at is null and paused_at is null
      union all select min(coalesce(retry_at, scheduled_for)) from public.assistra_scheduled_messages where status = 'pending'
      union all select min(resolved_at) + interval '30 days' from public.assistra_tickets where status = 'resolved'
      union all select min(survey_due_at) from public.assistra_tickets where survey_due_at is not null
      union all select min(mail_due_at) from public.assistra_ticket_watchers where mail_due_at is not null) next));
end $$;

select app.offer('public.assistra_pass()', 'service_role');

create or replace function app.assistra_contact(p_workspace_id uuid, p_contact jsonb) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v_email constant text := nullif(trim(p_contact ->> 'email'), '');
  v_name constant text := left(coalesce(nullif(trim(p_contact ->> 'name'), ''), split_part(v_email, '@', 1)), 300);
  v_phone constant text := left(nullif(trim(p_contact ->> 'phone'), ''), 100);
  v_id uuid;
begin
  if p_contact ? 'id' then
    return (select id from public.assistra_contacts where id = app.as_id(p_contact ->> 'id') and workspace_id = p_workspace_id);
  end if;
  if v_email !~ '^[^\s@,;<>]+@[^\s@,;<>]+$' then
    raise exception 'This is no e-mail address: %', v_email using errcode = 'PT422';
  end if;
  if v_name is null then return null; end if;
  select id into v_id from public.assistra_contacts where workspace_id = p_workspace_id and lower(email) = lower(v_email);
  if v_id is null then
    insert into public.assistra_contacts (workspace_id, name, email, phone)
    values (p_workspace_id, v_name, v_email, v_phone)
    -- A colleague may have noted them down at this moment.
    on conflict (workspace_id, lower(email)) do update set email = excluded.email returning id into v_id;
  else
    -- What wasn't known of them until now.
    update public.assistra_contacts set name = case when name = email then v_name else name end, phone = coalesce(phone, v_phone)
    where id = v_id and (name = email and v_name <> email or phone is null and v_phone is not null);
  end if;
  return v_id;
end $$;
set check_function_bodies = on;
-- End of the functions.

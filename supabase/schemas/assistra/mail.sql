-- One letter to a ticket's customer. The text is theirs to read as it stands: nothing in it is markup or a field. Gives
-- nothing where the customer has no address.
create or replace function app.assistra_write(
  p_ticket public.assistra_tickets, p_about text, p_text text, p_from_name text, p_is_automatic boolean, p_link text default null, p_to text default null
) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  v_to constant text := coalesce(p_to, (select email from public.assistra_contacts where id = p_ticket.contact_id));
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
  select html, plain, fields into v_html, v_plain, v_fields from app.letter_text(p_text, not p_is_automatic);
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

-- The secret part of the address that leads a customer to their ticket or survey. It opens for a month after it was sent
-- last, and for as long as the ticket isn't closed.
create or replace function app.assistra_link(p_ticket public.assistra_tickets, p_kind text) returns text
language sql security definer set search_path = '' as $$
  insert into public.assistra_outside_links (workspace_id, ticket_id, kind, expires_at)
  values (p_ticket.workspace_id, p_ticket.id, p_kind,
    case when p_kind = 'survey' or p_ticket.closed_at is not null then now() + interval '1 month' end)
  on conflict (ticket_id, kind) do update set is_active = true, expires_at = excluded.expires_at returning token
$$;

-- Has a public answer sent to the customer, once; again only where somebody asks for it, and it didn't surely arrive.
-- What it says is read where no notes are.
create or replace function app.assistra_send(p_message_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_ticket public.assistra_tickets;
  v public.assistra_messages;
  v_letter uuid;
begin
  select t.* into v_ticket from public.assistra_tickets t join public.assistra_messages m on m.ticket_id = t.id where m.id = p_message_id;
  select * into v from app.assistra_public_messages(v_ticket.id)
  where id = p_message_id and sender_type = 'agent'
    and coalesce(delivery, 'no_address') in ('no_address', 'failed', 'uncertain', 'dropped', 'bounced');
  if v.id is null then return; end if;
  v_letter := app.assistra_write(v_ticket, 'message ' || v.id, v.body, v.sender_name, v.is_automatic);
  update public.assistra_messages set letter_id = v_letter, former_letters = array_remove(former_letters || letter_id, null),
    delivery = case when v_letter is null then 'no_address' else 'waiting' end, delivery_error = null
  where id = v.id;
end $$;

-- Sends stored answers that didn't arrive once more: one of them, or all that had no address to go to.
create or replace function public.assistra_notify_customer(p_ticket_id uuid, p_message_id uuid default null) returns int
language plpgsql security definer set search_path = '' as $$
declare v_count int;
begin
  perform app.assistra_require((select workspace_id from public.assistra_tickets where id = p_ticket_id), 'editor');
  if not exists (select from public.assistra_tickets t join public.assistra_contacts c on c.id = t.contact_id
    where t.id = p_ticket_id and c.email is not null) then return 0; end if;
  -- Two who press at once send it once.
  perform from public.assistra_tickets where id = p_ticket_id for update;
  select count(*) into v_count from (
    select app.assistra_send(id) from app.assistra_public_messages(p_ticket_id)
    where case when p_message_id is null then delivery = 'no_address' else id = p_message_id end offset 0) sent;
  return v_count;
end $$;
select app.offer('public.assistra_notify_customer(uuid,uuid)', 'authenticated');

-- The ticket that a letter belongs to. The letter has been proven by its mark.
create or replace function app.assistra_ticket_of(p_letter_id uuid) returns uuid language sql stable security definer set search_path = '' as $$
  select ticket_id from public.assistra_messages where letter_id = p_letter_id
  union all select ticket_id from public.assistra_messages where former_letters <> '{}' and former_letters @> array[p_letter_id]
  union all select ticket_id from public.assistra_csat_surveys where letter_id = p_letter_id
$$;

-- What became of letters. An answer comes this way where no mailbox is named, and mail returns to the server's own.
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
        perform app.notify(v_ticket, 'failed', case when v_message.sender_id = any (app.assistra_agents(v_ticket.workspace_id))
            then array[v_message.sender_id] else app.assistra_responsible(v_ticket) end, jsonb_build_object(
          'notice', format(case v.event when 'uncertain' then 'An answer in #%s may not have arrived' else 'An answer in #%s did not arrive' end,
            v_ticket.ticket_number), 'message', v.e ->> 'error', 'severity', 'warning'));
      end if;
    end if;
  end loop;
end $$;

-- A customer's mail or form as a message, with its files. A mail that is known already adds nothing.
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

-- Takes one message from a mailbox, together with how far that is read: it is in one ticket, once, whatever stops the
-- reader. An answer belongs to the ticket of the letter or mail that it answers, and any other mail opens one.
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

-- A mailbox for its reader. Should that disappear, another one goes on in a minute.
create or replace function public.assistra_open_mailbox(p_mailbox_id uuid) returns public.assistra_mailboxes
language sql security definer set search_path = '' as $$
  select app.wake_work('assistra-mailbox', now() + interval '1 minute', jsonb_build_object('mailbox_id', id, 'lane', id))
  from public.assistra_mailboxes where id = p_mailbox_id;
  select * from public.assistra_mailboxes where id = p_mailbox_id
$$;
select app.offer('public.assistra_open_mailbox(uuid)', 'service_role');

-- Notes how a mailbox was read, and when it is read next. Admins hear of it once when that stops working.
create or replace function public.assistra_note_reading(p_mailbox_id uuid, p_has_more boolean, p_error text default null) returns void
language plpgsql security definer set search_path = '' as $$
declare v_former public.assistra_mailboxes;
begin
  select * into v_former from public.assistra_mailboxes where id = p_mailbox_id for update;
  if v_former.id is null then return; end if;
  update public.assistra_mailboxes set error = left(p_error, 1000),
    read_at = case when p_error is null then now() else read_at end,
    failed_since = case when p_error is not null then coalesce(failed_since, now()) end
  where id = p_mailbox_id;
  if p_error is not null and v_former.failed_since < now() - interval '10 minutes' and v_former.failed_since > now() - interval '12 minutes' then
    perform app.notify(v_former, 'failed', app.assistra_admins(v_former.workspace_id), jsonb_build_object(
      'notice', 'Mail from customers can’t be read', 'message', p_error, 'severity', 'warning'));
  end if;
  perform app.wake_work('assistra-mailbox', now() + case when p_has_more then interval '0' else interval '45 seconds' end,
    jsonb_build_object('mailbox_id', p_mailbox_id, 'lane', p_mailbox_id));
end $$;
select app.offer('public.assistra_note_reading(uuid,boolean,text)', 'service_role');

-- Names the mailbox of a workspace, which was found to open. Without a new password the old one stays, for the same server.
create or replace function public.assistra_save_mailbox(p_workspace_id uuid, p_mailbox jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare v_id uuid;
begin
  insert into public.assistra_mailboxes as m (workspace_id, address, host, port, username, password, validity, last_uid)
  select p_workspace_id, address, host, port, username, password, validity, last_uid
  from jsonb_populate_record(null::public.assistra_mailboxes, p_mailbox)
  on conflict (workspace_id) do update set
    address = excluded.address, host = excluded.host, port = excluded.port, username = excluded.username, password = excluded.password,
    error = null, failed_since = null,
    -- The same mailbox is read on from where it stands.
    validity = case when (m.host, m.username) = (excluded.host, excluded.username) then m.validity else excluded.validity end,
    last_uid = case when (m.host, m.username) = (excluded.host, excluded.username) then m.last_uid else excluded.last_uid end
  returning id into v_id;
  perform public.assistra_note_reading(v_id, true);
end $$;
select app.offer('public.assistra_save_mailbox(uuid,jsonb)', 'service_role');

-- Members read what customers sent. Only the backend files it.
create or replace function app.assistra_may_use_files(p_paths text[], p_write boolean) returns boolean
language sql stable set search_path = '' as $$ select not p_write $$;

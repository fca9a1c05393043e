-- What the settings say of a letter before it goes out: why it must not, or from whom it comes.
create or replace function public.check_mail(p_to text, p_event text default null) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_strip_nulls(jsonb_build_object(
    'refused', case
      -- Whoever may edit these settings could otherwise take over an account unseen.
      when p_event = 'password_set' then null
      when exists (
        select from jsonb_array_elements(app.list(app.mail_settings() -> 'notifEvents')) e
        where e ->> 'id' = p_event and e -> 'enabled' = 'false') then 'switched_off'
      when app.is_blocked(p_to) then 'blocked' end,
    'fromName', nullif(trim(app.mail_settings() ->> 'senderName'), ''),
    'replyTo', nullif(trim(app.mail_settings() ->> 'replyTo'), '')))
$$;
select app.offer('public.check_mail(text,text)', 'service_role');

-- Writes down what became of a letter. Whom an app writes to, and what about, is its workspace's own matter.
create or replace function public.note_mail(p_event text, p_to text, p_subject text, p_status text, p_error text default null) returns void
language plpgsql security definer set search_path = '' as $$
begin
  insert into public.admin_mail_log (event, recipient, subject, status, error)
  values (p_event, case when p_event is not null then p_to end, case when p_event is not null then p_subject end, p_status, p_error);
  if random() < 0.01 then delete from public.admin_mail_log where created_at < now() - interval '90 days'; end if;
end $$;
select app.offer('public.note_mail(text,text,text,text,text)', 'service_role');

create or replace function public.wardel_mail_counts() returns table (event text, status text, count bigint)
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_super_admin();
  return query select l.event, l.status, count(*) from public.admin_mail_log l
    where l.created_at > now() - interval '30 days' group by 1, 2
    union all
    select 'mailings', case m.status when 'sent' then 'delivered' when 'dropped' then 'failed' when 'uncertain' then 'failed' when 'failed' then 'failed' else 'pending' end, count(*)
    from public.mail_letters m where m.due_at > now() - interval '30 days' group by 1, 2;
end $$;
select app.offer('public.wardel_mail_counts()', 'authenticated');

-- An invitation opens a workspace to whoever holds its token. Where no mail is sent, anyone can sign up
-- with any address and is confirmed at once; only a link followed later proves the address.
create or replace function app.has_proven_address() returns boolean
language sql stable security definer set search_path = '' as $$
  select coalesce((
    select email_confirmed_at > created_at + interval '1 second' from auth.users where id = auth.uid()
  ), false)
$$;

-- Counts a letter that someone is about to have sent, so that nobody's mailbox can be flooded through us.
-- What one transaction writes is one letter.
create or replace function public.count_letter(p_to text, p_sender uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_count int;
begin
  delete from app.letters where since < now() - interval '1 hour';
  for v in
    select * from (values
      ('by ' || p_sender, 100, 'You have sent very many letters.'),
      ('to ' || lower(trim(p_to)), 5, 'This address got several letters already.')
    ) as t (key, most, reason) where key is not null
  loop
    insert into app.letters as l (key) values (v.key)
    on conflict (key) do update set count = l.count + (l.last_at < now())::int, last_at = now()
    returning count into v_count;
    if v_count > v.most then
      raise exception '% Try again in an hour.', v.reason using errcode = 'PT429', detail = 'throttled';
    end if;
  end loop;
end $$;
select app.offer('public.count_letter(text,uuid)', 'service_role');

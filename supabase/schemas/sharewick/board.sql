-- Keeps the moment at which a record reached a status, and forgets it when the record leaves it.
create or replace function app.stamp_status() returns trigger language plpgsql set search_path = '' as $$
declare
  v_status text := tg_argv[0];
  v_column text := tg_argv[1];
  v_moment timestamptz := to_jsonb(new) ->> v_column;
begin
  v_moment := case when new.status = v_status then coalesce(v_moment, now()) end;
  return jsonb_populate_record(new, jsonb_build_object(v_column, v_moment));
end $$;

-- A signature on a consent is one on paper, which an admin records. Who did, and when, is written beside
-- it. Everyone else who edits a consent leaves its signatures as they are.
create or replace function app.guard_signatures() returns trigger language plpgsql set search_path = '' as $$
declare
  v_is_admin constant boolean := new.company_id = any (app.my_managed_companies());
  v_before jsonb := case when tg_op = 'UPDATE' then old.signers else '[]' end;
  v_asked constant jsonb := v_before;
  v_signers jsonb := '[]';
  v_signer jsonb;
  v_place int;
begin
  -- Signed where the caller is an admin, it would count where they are not.
  if tg_op = 'UPDATE' and new.company_id <> old.company_id then
    raise exception 'A consent stays with its company.' using errcode = '42501';
  end if;
  -- Each is looked for among all the others.
  if jsonb_array_length(new.signers) > 200 then
    raise exception 'A consent is signed by at most 200 people.' using errcode = '22023';
  end if;
  for v_signer in select * from jsonb_array_elements(new.signers) loop
    -- Who signs where is known to the server alone, and stays with the person who was asked.
    v_signer := (v_signer - 'signer_id') || coalesce((
      select jsonb_build_object('signer_id', value -> 'signer_id') from jsonb_array_elements(v_asked)
      where value ? 'signer_id' and value -> 'name' = v_signer -> 'name'
        and value -> 'email' is not distinct from v_signer -> 'email' limit 1), '{}');
    if v_signer ->> 'signed_at' is not null then
      select n - 1 into v_place from jsonb_array_elements(v_before) with ordinality as signer (value, n)
      where value -> 'name' = v_signer -> 'name' and value -> 'signed_at' = v_signer -> 'signed_at' limit 1;
      if found then
        v_signer := v_before -> v_place;
        -- Each counts once.
        v_before := v_before - v_place;
      elsif v_is_admin then
        v_signer := v_signer || jsonb_build_object(
          'signed_at', least((v_signer ->> 'signed_at')::timestamptz, now()), 'recorded_by', auth.uid(), 'recorded_at', now());
      else
        raise exception 'Only workspace admins can record a signature.' using errcode = '42501';
      end if;
    end if;
    v_signers := v_signers || jsonb_build_array(v_signer);
  end loop;
  if not v_is_admin and exists (select from jsonb_array_elements(v_before) where value ->> 'signed_at' is not null) then
    raise exception 'Only workspace admins can take a signature back.' using errcode = '42501';
  end if;
  new.signers := v_signers;
  return new;
end $$;

-- What the directors agree to, without the blanks around it that a form takes away.
create or replace function app.consent_text(p_consent public.sharewick_board_consents) returns text
language sql immutable set search_path = '' as $$
  select string_agg(btrim(coalesce(line, ''), E' \t\r\n'), E'\n' order by n) from unnest(array[
    p_consent.title, p_consent.description, p_consent.body_markdown, p_consent.subject_type, p_consent.subject_id::text
  ]) with ordinality l (line, n)
$$;

create or replace function app.is_signed_consent(p_consent public.sharewick_board_consents) returns boolean
language sql immutable set search_path = '' as $$
  select exists (select from jsonb_array_elements(p_consent.signers) where value ->> 'signed_at' is not null)
$$;

create or replace function app.keep_signed_consent() returns trigger language plpgsql set search_path = '' as $$
begin
  if app.is_signed_consent(old) and not old.company_id = any (app.my_managed_companies()) then
    raise exception 'Directors have signed this. Only workspace admins can delete it.' using errcode = '42501';
  end if;
  return old;
end $$;

-- A consent is approved by the signatures that it asks for: the last one does it, and nothing else can. What
-- somebody has signed, or has before them to sign, stays as they read it.
create or replace function app.settle_consent() returns trigger language plpgsql set search_path = '' as $$
declare
  v_signed constant int := (select count(*) from jsonb_array_elements(new.signers) where value ->> 'signed_at' is not null);
  v_missing constant int := new.required_signers - v_signed;
  v_is_admin constant boolean := new.company_id = any (app.my_managed_companies());
begin
  -- A backup brings back what was on record. What only admins can record, only they bring back.
  if current_setting('app.restoring', true) = 'on' and v_is_admin then return new; end if;
  if tg_op = 'UPDATE' then
    if app.consent_text(new) <> app.consent_text(old) or old.effective_date <> coalesce(new.effective_date, 'infinity') then
      if app.is_signed_consent(old) then
        raise exception 'Somebody has signed this text. Write a new consent instead.' using errcode = '23514';
      elsif new.signers @? '$[*].signer_id' then
        -- The directors have the earlier text before them: signing that says nothing about this one.
        new.signers := (select jsonb_agg(value - 'signer_id' order by n) from jsonb_array_elements(new.signers) with ordinality s (value, n));
        if new.status = 'circulated' then new.status := 'draft'; end if;
      end if;
    end if;
    if new.required_signers < old.required_signers and auth.uid() is not null and not v_is_admin
      and (old.status <> 'draft' or app.is_signed_consent(old))
    then
      raise exception 'The directors were asked already. Only workspace admins can do with fewer signatures.' using errcode = '42501';
    end if;
  end if;
  if new.status = 'approved' and (tg_op = 'INSERT' or old.status <> 'approved') and v_signed = 0 and v_missing <= 0
    and auth.uid() is not null and not v_is_admin and not app.is_new_company(new.company_id)
  then
    raise exception 'Nobody has signed this. Only workspace admins can approve it by hand.' using errcode = '42501';
  end if;
  if new.status = 'circulated' and new.required_signers > 0 and v_missing <= 0 then
    new.status := 'approved';
    new.approved_at := now();
  elsif new.status = 'approved' and v_missing > 0
    and (tg_op = 'INSERT' or old.status <> 'approved' or new.signers <> old.signers)
  then
    raise exception '% more % needed before this is approved.', v_missing,
      case v_missing when 1 then 'signature is' else 'signatures are' end using errcode = '23514';
  end if;
  return new;
end $$;

-- A director signs where grants are signed, and the consent knows it at once. Whoever sent it can still give the
-- link to somebody else, whose signature is not the director's, unless the director has chosen them to stand in.
create or replace function app.note_consent_signature() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  update public.sharewick_board_consents c set signers = (
    select jsonb_agg(case when value ->> 'signer_id' = new.id::text
        and lower(trim(value ->> 'email')) = lower(trim(coalesce(new.stands_in_for ->> 'email', new.email)))
      then value || jsonb_build_object('signed_at', coalesce(new.signed_at, now())) else value end order by n)
    from jsonb_array_elements(c.signers) with ordinality s (value, n))
  where c.signers @> jsonb_build_array(jsonb_build_object('signer_id', new.id));
  return null;
end $$;
